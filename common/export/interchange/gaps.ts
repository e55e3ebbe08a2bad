import { listedSounds } from './edl'
import { clipName, type InterchangeProject, pictureTracks, shownClips } from './source'

const list = (names: readonly string[]) => [...new Set(names)].join(', ')

/** What other programs will miss of a project, in the user's words. */
export function documentGaps(format: string, project: InterchangeProject): string[] {
  const { tracks } = project
  const pictures = pictureTracks(tracks)
  const written = format === 'edl' ? pictures.slice(0, 1) : pictures
  const left = pictures.filter((track) => !written.includes(track) && shownClips(track).length > 0)
  const nested = written.flatMap(shownClips).filter(({ type }) => type === 'precomp')
  const unheard = format === 'edl' ? listedSounds(project).left : []
  return [
    left.length > 0 &&
      `Eine EDL-Liste hat nur eine Bildspur. Es fehlen: ${list(left.map(({ name }) => name))}.`,
    unheard.length > 0 &&
      `Eine EDL-Liste hat nur vier Tonspuren. Es fehlen: ${list(unheard.map(({ name }) => name))}.`,
    nested.length > 0 && `Was in Kompositionen liegt, fehlt in der Datei: ${list(nested.map(clipName))}.`,
  ].filter((gap) => gap !== false)
}
