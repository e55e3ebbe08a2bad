import { isRemapped, type TimelineClip, type TimelineTrack, type Transition } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { timeRemapAt } from '@/common/timeline'
import { editCode, listedSounds } from './edl'
import { comingOf, leavingOf, placedClips, withPrevious } from './placed'
import { soundsApart } from './prepare'
import { clipName, type InterchangeProject, pictureTracks, rateOf, shownClips } from './source'

const list = (names: readonly string[]) => [...new Set(names)].join(', ')

/** The others are about sounds. */
const PICTURED = new Set(['edl', 'fcpxml', 'otio'])

const ROUNDING_S = 0.02

/** Whether a clip does more than to play a piece of its source at one pace. */
function hasDrawnPace(clip: TimelineClip): boolean {
  const { timeRemap, duration } = clip
  const shownAt = (part: number) =>
    clipTimeToSourceTime(clip, isRemapped(clip) ? timeRemapAt(timeRemap, part * duration) : part * duration)
  const [first, last] = [shownAt(0), shownAt(1)]
  return [0.37, 0.7].some((part) => Math.abs(first + part * (last - first) - shownAt(part)) > ROUNDING_S)
}

const heardClips = (project: InterchangeProject) =>
  [...project.tracks, ...soundsApart(project)]
    .filter(({ type, muted }) => type === 'audio' && !muted)
    .flatMap(shownClips)

/** Clips that begin or end with something that the document has no place for. */
function cutInstead(format: string, { fps }: InterchangeProject, pictures: readonly TimelineTrack[]) {
  const [begin, end]: string[][] = [[], []]
  for (const [i, track] of pictures.entries()) {
    // Only the main storyline of such a document has transitions.
    if (format === 'fcpxml' && i === 0) continue
    const isLost = (change: { transition: Transition } | null, isAlone: boolean) =>
      change && (format !== 'edl' || editCode(change.transition, isAlone) === 'C')
    for (const { placed, previous, isFollowed } of withPrevious(placedClips(shownClips(track), fps))) {
      if (isLost(comingOf(placed, previous, fps), !previous)) begin!.push(clipName(placed.clip))
      if (isLost(leavingOf(placed, isFollowed, fps), true)) end!.push(clipName(placed.clip))
    }
  }
  return { begin: begin!, end: end! }
}

/** What other programs will miss of a project, in the user's words. */
export function documentGaps(format: string, project: InterchangeProject): string[] {
  const { tracks } = project
  const pictures = pictureTracks(tracks)
  const written = format === 'edl' ? pictures.slice(0, 1) : pictures
  const left = pictures.filter((track) => !written.includes(track) && shownClips(track).length > 0)
  const nested = written.flatMap(shownClips).filter(({ type }) => type === 'precomp')
  const heard = heardClips(project)
  const isPaceless = format === 'omf'
  const paced = isPaceless ? [] : [...written.flatMap(shownClips), ...heard].filter(hasDrawnPace)
  const cuts = cutInstead(format, project, PICTURED.has(format) ? written : [])
  const paceless = isPaceless ? heard.filter((clip) => rateOf(clip) !== 1 || hasDrawnPace(clip)) : []
  const unheard = format === 'edl' ? listedSounds(project).left : []
  return [
    left.length > 0 &&
      `Eine EDL-Liste hat nur eine Bildspur. Es fehlen: ${list(left.map(({ name }) => name))}.`,
    unheard.length > 0 &&
      `Eine EDL-Liste hat nur vier Tonspuren. Es fehlen: ${list(unheard.map(({ name }) => name))}.`,
    paced.length > 0 &&
      `Tempoverläufe fehlen in der Datei, dort laufen gleichmäßig: ${list(paced.map(clipName))}.`,
    cuts.begin.length > 0 && `Übergänge fehlen in der Datei, dort stehen Schnitte vor: ${list(cuts.begin)}.`,
    cuts.end.length > 0 && `Ausblenden fehlt in der Datei, dort endet mit einem Schnitt: ${list(cuts.end)}.`,
    paceless.length > 0 &&
      `Die Datei kennt kein Tempo, dort laufen im eigenen: ${list(paceless.map(clipName))}.`,
    nested.length > 0 && `Was in Kompositionen liegt, fehlt in der Datei: ${list(nested.map(clipName))}.`,
  ].filter((gap) => gap !== false)
}
