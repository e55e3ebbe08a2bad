import type { ComponentType } from 'react'
import { type ClipType, clipTypesThatAre } from '@/common/project'
import type { EditorFeature, InspectorSection } from '@/ui/editor/features'
import { followSilenced } from './leftSilent'
import { type MediaTool, MediaToolSection } from './MediaTool'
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
import { type ToolClip, useToolClip } from './useClipTool'

/** A section of its own comes with the words by which it is found. */
type Shown = MediaTool | readonly [ComponentType<ToolClip>, words: string]

function Tool({ shown }: { shown: Shown }) {
  const chosen = useToolClip()
  if (!chosen) return null
  if ('title' in shown) return <MediaToolSection tool={shown} {...chosen} />
  const [View] = shown
  return <View {...chosen} />
}

const showing = (shown: Shown) => () => <Tool shown={shown} />

const section = (id: string, shown: Shown, clipTypes: readonly ClipType[]) => ({
  id,
  clipTypes,
  ofOne: true as const,
  words: 'title' in shown ? shown.title : shown[1],
  Section: showing(shown),
})
const picture = (id: string, shown: Shown, clipTypes: readonly ClipType[] = ['video']): InspectorSection => ({
  ...section(id, shown, clipTypes),
  category: 'video',
  tab: 'quality',
})
const sound = (
  id: string,
  shown: Shown,
  clipTypes = clipTypesThatAre('medium', 'heard'),
): InspectorSection => ({
  ...section(id, shown, clipTypes),
  category: 'audio',
  tab: 'optimierung',
})

/** Tools that send a clip to a service or model and bring something back. */
export const clipToolsFeature: EditorFeature = {
  id: 'clip-tools',
  Progress: RunningJobs,
  follow: followSilenced,
  sections: [
    picture('bg-remove', backgroundRemoval),
    picture('object-remove', objectRemoval),
    picture('compress', compression),
    picture('lipsync', lipSync),
    picture('video-upscale', [VideoUpscaleSection, 'ki-hochskalierung']),
    picture('upscaler', imageUpscale, ['image']),
    picture('picture-erase', eraseInPicture, ['image']),
    picture('picture-replace', replaceInPicture, ['image']),
    picture('picture-extend', extendPicture, ['image']),
    picture('picture-cutout', cutOutPicture, ['image']),
    picture('picture-sketch', paintSketch, ['image']),
    sound('foley', foley, ['video']),
    sound('voice-isolate', [VoiceIsolateSection, 'stimme optimieren']),
    sound('remix', [AutoRemixSection, 'auto-remix'], ['audio']),
    sound('stems', stemSeparation, ['audio']),
    sound('translate', translation, ['video']),
    sound('dubbing', dubbing),
    sound('voice-swap', voiceSwap),
    sound('voice-clone', [VoiceCloneSection, 'voice cloning stimme klonen']),
  ],
}
