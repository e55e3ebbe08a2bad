import { isSilenced, isTrackAudible } from '@/common/audio'
import { clipKind, holdsSounds, isRemapped, type TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { isUntouched } from '@/common/timeline'
import { type EditedProject, onePicture, seenClips, sourceFileOf, textClips, videoClips } from './write'

function nameOf(clip: TimelineClip, { media }: EditedProject): string {
  const { title, name } = clip
  const medium = media.find(({ id }) => id === clip.mediaId)
  return `${clipKind(clip)?.name ?? 'Clip'} „${medium?.title || medium?.name || title || name || textOf(clip) || 'ohne Namen'}“`
}

const changesSpeed = (clip: TimelineClip) =>
  clip.isReversed ||
  clip.isFreezeFrame ||
  isRemapped(clip) ||
  !['standard', undefined].includes(clip.speed?.mode)

/** Whether its picture was given a look here: the backend takes only its own effects. */
function isStyled(clip: TimelineClip): boolean {
  const { id, type, start, duration, props, keyframes, animation, effectInstances, bezierMasks } = clip
  const look = { props, keyframes, animation, effectInstances, bezierMasks }
  return !isUntouched({ id, type, start, duration, ...look })
}

const OF_BACKEND: ReadonlySet<string> = new Set(['content', 'style', 'text'])

/** What the backend can't take along of an edited project, in the user's words; each thing once. */
export function leftOutOf(project: EditedProject): string[] {
  const { tracks, preservedFields } = project
  const cut = videoClips(tracks)
  const known = cut.filter((clip) => sourceFileOf(clip, project) !== undefined)
  const heard = tracks
    .filter((track) => isTrackAudible(track, tracks))
    .flatMap(({ clips }) => clips.filter((clip) => !clip.disabled && !isSilenced(clip)))
  // The sound of a known film comes along with its picture, also one that is switched off here.
  const alone = heard.filter(({ type }) => type === 'audio')
  const sounds = alone.filter((clip) => !cut.some(({ mediaId }) => mediaId === clip.mediaId))
  const silent = known.filter(
    (clip) => !heard.includes(clip) && !alone.some(({ mediaId }) => mediaId === clip.mediaId),
  )
  const others = seenClips(tracks.filter((track) => track.type !== 'video' && !holdsSounds(track))).filter(
    ({ type }) => type !== 'text',
  )
  const texts = textClips(tracks).filter(({ id, props = {} }) => {
    const known = preservedFields.__textOverlayMeta?.[id]
    if (!known) return true
    // The backend reads the look that its titles came with, and none that they were given here.
    return !known.__caption_snapshot && Object.keys(props).some((name) => !OF_BACKEND.has(name))
  })
  const of = (what: string, clips: readonly TimelineClip[], more = '') =>
    clips.map((clip) => `${what} von ${nameOf(clip, project)}${more}`)
  const foreign = cut.filter((clip) => !known.includes(clip))
  return [
    ...new Set([
      ...[...foreign, ...sounds, ...others].map((clip) => nameOf(clip, project)),
      ...of('Tempoverlauf', known.filter(changesSpeed)),
      ...of('Stummschaltung', silent),
      ...of('Ton', onePicture(project).covered, ' unter anderen Bildern'),
      ...of('Gestaltung', [...known.filter(isStyled), ...texts]),
    ]),
  ]
}
