import { clipName, type InterchangeProject, pictureTracks, shownClips } from './source'

const list = (names: readonly string[]) => [...new Set(names)].join(', ')

/** What other programs will miss of a project, in the user's words. */
export function documentGaps(format: string, { tracks }: InterchangeProject): string[] {
  const pictures = pictureTracks(tracks)
  const written = format === 'edl' ? pictures.slice(0, 1) : pictures
  const left = pictures.filter((track) => !written.includes(track) && shownClips(track).length > 0)
  const nested = written.flatMap(shownClips).filter(({ type }) => type === 'precomp')
  return [
    left.length > 0 &&
      `Eine EDL-Liste hat nur eine Bildspur. Es fehlen: ${list(left.map(({ name }) => name))}.`,
    nested.length > 0 && `Was in Kompositionen liegt, fehlt in der Datei: ${list(nested.map(clipName))}.`,
  ].filter((gap) => gap !== false)
}
