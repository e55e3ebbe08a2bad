import type { ComponentType } from 'react'
import { type ClipType, clipTypesThatAre } from '@/common/project'
import type { EditorFeature, InspectorSection } from '@/ui/editor/features'
import { MediaToolSection } from './MediaTool'
import { RunningJobs } from './RunningJobs'
import { backgroundRemoval, compression, imageUpscale, objectRemoval } from './tools/picture'
import {
  cutOutPicture,
  eraseInPicture,
  extendPicture,
  paintSketch,
  replaceInPicture,
} from './tools/pictureEdits'
import { AutoRemixSection, VoiceCloneSection, VoiceIsolateSection } from './tools/Sound'
import { dubbing, foley, stemSeparation, voiceSwap } from './tools/soundEdits'
import { lipSync, translation } from './tools/speech'
import { VideoUpscaleSection } from './tools/VideoUpscale'

const VIDEO: readonly ClipType[] = ['video']
const SOUND: readonly ClipType[] = clipTypesThatAre('medium', 'heard')

const picture = (id: string, Section: ComponentType, clipTypes = VIDEO): InspectorSection => ({
  id,
  category: 'video',
  tab: 'quality',
  clipTypes,
  ofOne: true,
  Section,
})
const sound = (id: string, Section: ComponentType, clipTypes = SOUND): InspectorSection => ({
  id,
  category: 'audio',
  tab: 'optimierung',
  clipTypes,
  ofOne: true,
  Section,
})

const Background = () => <MediaToolSection tool={backgroundRemoval} />
const Compression = () => <MediaToolSection tool={compression} />
const LipSync = () => <MediaToolSection tool={lipSync} />
const ImageUpscale = () => <MediaToolSection tool={imageUpscale} />
const Translation = () => <MediaToolSection tool={translation} />
const Replace = () => <MediaToolSection tool={replaceInPicture} />
const Erase = () => <MediaToolSection tool={eraseInPicture} />
const Extend = () => <MediaToolSection tool={extendPicture} />
const CutOut = () => <MediaToolSection tool={cutOutPicture} />
const Sketch = () => <MediaToolSection tool={paintSketch} />
const ObjectRemoval = () => <MediaToolSection tool={objectRemoval} />
const Stems = () => <MediaToolSection tool={stemSeparation} />
const Foley = () => <MediaToolSection tool={foley} />
const VoiceSwap = () => <MediaToolSection tool={voiceSwap} />
const Dubbing = () => <MediaToolSection tool={dubbing} />

/** Tools that send a clip to a service or model and bring something back. */
export const clipToolsFeature: EditorFeature = {
  id: 'clip-tools',
  TopBarItem: RunningJobs,
  sections: [
    picture('bg-remove', Background),
    picture('object-remove', ObjectRemoval),
    picture('compress', Compression),
    picture('lipsync', LipSync),
    picture('video-upscale', VideoUpscaleSection),
    picture('upscaler', ImageUpscale, ['image']),
    picture('picture-erase', Erase, ['image']),
    picture('picture-replace', Replace, ['image']),
    picture('picture-extend', Extend, ['image']),
    picture('picture-cutout', CutOut, ['image']),
    picture('picture-sketch', Sketch, ['image']),
    sound('foley', Foley, VIDEO),
    sound('voice-isolate', VoiceIsolateSection),
    sound('remix', AutoRemixSection, ['audio']),
    sound('stems', Stems, ['audio']),
    sound('translate', Translation, VIDEO),
    sound('dubbing', Dubbing),
    sound('voice-swap', VoiceSwap),
    sound('voice-clone', VoiceCloneSection),
  ],
}
