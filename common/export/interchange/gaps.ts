import { isRemapped, type TimelineClip, type TimelineTrack } from '@/common/project'
import { timeRemapAt } from '@/common/timeline'
import { editCode, listedSounds } from './edl'
import { comingOf, placedClips, withPrevious } from './placed'
import { soundsApart } from './prepare'
import { clipName, type InterchangeProject, pictureTracks, rateOf, shownClips } from './source'

const list = (names: readonly string[]) => [...new Set(names)].join(', ')

/** The others are about sounds. */
const PICTURED = new Set(['edl', 'fcpxml', 'otio'])

const ROUNDING_S = 0.02

/** Whether a time remap does more than to play a piece of the source at one pace. */
function hasDrawnPace(clip: TimelineClip): boolean {
  if (!isRemapped(clip)) return false
  const [first, middle, last] = [0, 0.37, 1].map((part) => timeRemapAt(clip.timeRemap, part * clip.duration))
  return Math.abs(first! + 0.37 * (last! - first!) - middle!) > ROUNDING_S
}

const heardClips = (project: InterchangeProject) =>
  [...project.tracks, ...soundsApart(project)]
    .filter(({ type, muted }) => type === 'audio' && !muted)
    .flatMap(shownClips)

/** Clips to which something leads that the document has no place for. */
function cutInstead(format: string, { fps }: InterchangeProject, pictures: readonly TimelineTrack[]) {
  const clips = pictures.flatMap((track, i) => {
    // Only the main storyline of such a document has transitions.
    const isWritten = format === 'fcpxml' && i === 0
    return isWritten ? [] : withPrevious(placedClips(shownClips(track), fps))
  })
  return clips.flatMap(({ placed, previous }) => {
    const coming = comingOf(placed, previous, fps)
    const isLost = coming && (format !== 'edl' || editCode(coming.transition) === 'C')
    return isLost ? [clipName(placed.clip)] : []
  })
}

/** What other programs will miss of a project, in the user's words. */
export function documentGaps(format: string, project: InterchangeProject): string[] {
  const { tracks } = project
  const pictures = pictureTracks(tracks)
  const written = format === 'edl' ? pictures.slice(0, 1) : pictures
  const left = pictures.filter((track) => !written.includes(track) && shownClips(track).length > 0)
  const nested = written.flatMap(shownClips).filter(({ type }) => type === 'precomp')
  const paced = written.flatMap(shownClips).filter(hasDrawnPace)
  const cuts = PICTURED.has(format) ? cutInstead(format, project, written) : []
  const paceless = format === 'omf' ? heardClips(project).filter((clip) => rateOf(clip) !== 1) : []
  const unheard = format === 'edl' ? listedSounds(project).left : []
  return [
    left.length > 0 &&
      `Eine EDL-Liste hat nur eine Bildspur. Es fehlen: ${list(left.map(({ name }) => name))}.`,
    unheard.length > 0 &&
      `Eine EDL-Liste hat nur vier Tonspuren. Es fehlen: ${list(unheard.map(({ name }) => name))}.`,
    paced.length > 0 &&
      `Gezeichnete Zeitverläufe fehlen in der Datei, dort laufen gleichmäßig: ${list(paced.map(clipName))}.`,
    cuts.length > 0 && `Übergänge fehlen in der Datei, dort stehen Schnitte vor: ${list(cuts)}.`,
    paceless.length > 0 &&
      `Die Datei kennt kein Tempo, dort laufen im eigenen: ${list(paceless.map(clipName))}.`,
    nested.length > 0 && `Was in Kompositionen liegt, fehlt in der Datei: ${list(nested.map(clipName))}.`,
  ].filter((gap) => gap !== false)
}
