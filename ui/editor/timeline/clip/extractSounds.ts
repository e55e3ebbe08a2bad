/*
 * Lays the sound of clips beside them as clips of its own. For recordings that list several sound
 * tracks, the tracks after the first are first written to files through FFmpeg, imported as media
 * and tied to the recording by soundOf. extractSounds picks those recordings and makes the edit at
 * the end, soundTracksOf keeps one recording from being written twice at once, and othersOf reuses
 * or writes the files. Where no clip has such a recording, the edit is applied at once without any
 * writing.
 */
import { doEach } from '@/common/async'
import { actionWith, compositionWith, piecesOf, type SoundTrack } from '@/common/editing'
import { filePathOf } from '@/common/media'
import type { MediaItem, TimelineClip } from '@/common/project'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { importRender, note } from '@/ui/editor/media'
import { type EditorContextValue, lastingWork, stopLastingWork, workOn } from '@/ui/editor/state'
import { globalToast, tellWork } from '@/ui/shell/toast'

/**
 * One key for each medium in lastingWork: the same recording is refused while it is being written,
 * another one isn't.
 */
const workFor = ({ id }: MediaItem) => `sounds|${id}`

/** The sounds of a recording that nobody hears in it, as media; those of an earlier time are taken again. */
async function othersOf(editor: EditorContextValue, item: MediaItem, titles: string[], signal: AbortSignal) {
  // A missing pace counts as 1, and a medium at pace 1.5 doesn't match. An offline one doesn't
  // match either, so its track is written again.
  const isOther =
    (title: string) =>
    ({ soundOf, status }: MediaItem) =>
      soundOf?.mediaId === item.id &&
      soundOf.title === title &&
      Math.abs((soundOf.pace ?? 1) - 1) < 1e-3 &&
      status !== 'offline'
  // All or none: when one of two titles is missing, both are written again. With no titles the
  // check holds too and the result is empty.
  const known = titles.map((title) => editor.getState().media.find(isOther(title)))
  if (known.every((medium) => medium !== undefined))
    return titles.map((title, i) => ({ title, medium: known[i]! }))
  const words = `Die Tonspuren von „${item.name}“ werden einzeln geschrieben.`
  const folder = editor.view.get().currentProjectPath
  // Cuts an ending of two to four letters or digits: "Take.mp4" becomes "Take", while "Take.1"
  // stays whole.
  const base = item.name.replace(/\.\w{2,4}$/, '')
  const outputs: string[] = []
  for (const title of titles) {
    const place = await desktop().exportAPI.renderPath(`${base} ${title}`, folder)
    if (!place.success) throw new Error(place.error)
    // The places follow the order of titles; the import below pairs them by index.
    outputs.push(place.path.replace(/\.mp4$/, '.m4a'))
  }
  const { onProgress, close } = tellWork(words, () => stopLastingWork(workFor(item)))
  await desktop()
    .ffmpegEncodeAPI.otherSounds({ path: filePathOf(item.path ?? item.url), outputs }, { onProgress, signal })
    .finally(close)
  const tracks: SoundTrack[] = []
  for (const [i, title] of titles.entries()) {
    const name = `${base} ${title}.m4a`
    const medium = await importRender(editor, { path: outputs[i]!, name, type: 'audio/mp4' })
    if (!medium) throw new Error(`„${title}“ konnte nicht ins Projekt übernommen werden.`)
    // This link is what isOther looks for, so the next call finds the medium instead of writing it
    // again.
    note(editor, medium.id, { soundOf: { mediaId: item.id, title } })
    tracks.push({ title, medium })
  }
  return tracks
}

/** All sounds of a recording with several tracks; the first one is heard in itself. Null when that was given up, or the project left. */
export async function soundTracksOf(editor: EditorContextValue, item: MediaItem) {
  const work = workFor(item)
  // Must come before workOn, which is given the same key.
  if (work in lastingWork.get())
    throw new Error('Sie werden schon geschrieben. Versuche es danach noch einmal.')
  return workOn(work, async ({ signal }) => {
    // The medium must have traits.soundTracks, as extractSounds makes sure by its filter. The
    // first track gets no medium.
    const [first, ...others] = item.traits!.soundTracks!
    return [{ title: first! }, ...(await othersOf(editor, item, others, signal))]
  })
}

/** Lays the sounds of films beside them: of a recording with several tracks each. */
export async function extractSounds(editor: EditorContextValue, clips: readonly TimelineClip[]) {
  const { media } = editor.getState()
  const several = media.filter(
    ({ id, traits }) => traits?.soundTracks && clips.some(({ mediaId }) => mediaId === id),
  )
  // One action for each medium, not for each clip: clips of A, B and A give two actions, the first
  // with two clip ids.
  const extract = (meant: readonly TimelineClip[], tracks?: ReadonlyMap<string, SoundTrack[]>) =>
    [...new Set(meant.map(({ mediaId }) => mediaId))].map((mediaId) => {
      const clipIds = meant.filter((clip) => clip.mediaId === mediaId).map(({ id }) => id)
      return actionWith('EXTRACT_AUDIO_FROM_CLIP', { clipIds, tracks: tracks?.get(mediaId!) })
    })
  const project = currentProject.get()
  if (several.length === 0 || !project) return editor.apply(extract(clips))
  const film = compositionWith(project, clips[0]!.id)
  const tracks = new Map<string, SoundTrack[]>()
  const stop = new AbortController()
  const write = async (item: MediaItem) => {
    const found = await soundTracksOf(editor, item)
    // A null result means given up. It aborts the whole run, and the check after doEach then
    // leaves without any edit, even if other recordings were finished.
    if (found) tracks.set(item.id, found)
    else stop.abort()
  }
  const { left } = await doEach(several, write, stop)
  if (stop.signal.aborted) return
  // Clips of a recording whose tracks were not obtained are left out; those that needed no writing
  // stay in.
  const isWhole = ({ mediaId }: TimelineClip) =>
    tracks.has(mediaId!) || !several.some(({ id }) => id === mediaId)
  // Reads the tracks as they are after the wait, not as they were at the call.
  const pieces = clips.filter(isWhole).flatMap(({ id }) => piecesOf(film.state().tracks, id))
  film.apply(extract(pieces, tracks), { label: 'Ton vom Bild lösen' })
  if (left) globalToast.error(`Die Tonspuren fehlen noch: ${left}`)
}
