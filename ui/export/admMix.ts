import { heardTracks, type InterchangeProject, levelOf } from '@/common/export/interchange'
import type { TimelineTrack } from '@/common/project'
import { ADM_BED_CHANNELS, type AdmObject, generateADMMetadata } from './adm'

/** A sound track stands where its clips were panned to, in front of the listener, as loud as the loudest of them. */
function objectOf({ name, clips }: TimelineTrack, project: InterchangeProject): AdmObject {
  const levels = clips.map((clip) => levelOf(clip, project))
  const x = levels.reduce((sum, { pan }) => sum + pan, 0) / levels.length
  const gain = Math.max(...levels.map(({ gain }) => gain))
  return { name, x, y: Math.sqrt(1 - x * x), z: 0, size: 0, gain: 20 * Math.log10(Math.max(0.001, gain)) }
}

/** Where the sounds of a timeline come from, for studios that mix for many loudspeakers. */
export function admText(project: InterchangeProject): string {
  const sounds = heardTracks(project)
  const channelsOf = (layout: string | undefined) => ADM_BED_CHANNELS[layout ?? ''] ?? 0
  const layout = sounds.reduce(
    (widest, { audioTrackType }) =>
      channelsOf(audioTrackType) > channelsOf(widest) ? audioTrackType! : widest,
    '2.0',
  )
  return generateADMMetadata({ bed: { layout }, objects: sounds.map((track) => objectOf(track, project)) })
}
