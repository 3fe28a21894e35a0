// The records of a sample, and what a video post tells the user through them.
#include "c4d/sampling.h"

#include "c4d/document.h"
#include "platform/host/rendering/pictureViewer.h"

#include <algorithm>

Bool SampleLight::ExcludesDiffuse(const BaseObject* object) const {
    // Compares by identity: a copy of an excluded object is still lit.
    return std::find(excluded.begin(), excluded.end(), object) != excluded.end();
}

VolumeData* VolumeData::Alloc() {
    return new VolumeData;
}
void VolumeData::Free(VolumeData*& data) {
    // The caller's pointer is null before the deletion begins, and a null one may be passed.
    delete std::exchange(data, nullptr);
}

void VolumeData::StatusSetText(const String& text) {
    // Without a progress receiver, the status calls do nothing.
    if (progress) progress->setText(text);
}
void VolumeData::StatusSetBar(Float part) {
    if (progress) progress->setBar(part);
}
void VolumeData::SkipRenderProcess() {
    if (progress) progress->skip();
}

void InitRenderStruct::Init(BaseDocument* from, Int32 index) {
    document = from;
    threadIndex = index;
    // Without a document only the document and the thread index are set; time, frame rate and path
    // stay as they were.
    if (!from) return;
    time = from->GetTime();
    seconds = time.Get();
    frameRate = from->GetFps();
    documentPath = from->GetDocumentPath();
    linearWorkflow = from->GetDataInstance()->GetInt32(documentParam::linearWorkflow);
}

ChannelData::ChannelData(VolumeData* from) : volumeData(from) {
    // Without volume data the fields keep their defaults, for the caller to fill.
    if (!from) return;
    point = from->point;
    normal = from->normal;
    delta = from->delta;
    time = from->time;
    offset = from->textureOffset.x;
    scale = from->textureScale;
}

Vector SimpleIlluminance(VolumeData* sample, IlluminanceModel* model, void* data) {
    if (!sample || !sample->lights || !model) return {};
    // The model leaves its result in the light record, from where it is read back. A missing
    // sample, light record or model gives black.
    model(sample, sample->lights, data);
    return sample->lights->diffuse;
}
