/*
 * Draws the graphics of a plan one after the other and tells what came of each. Each line is tried
 * as a layered document, then as clips, and if both fail a picture is searched for, where a
 * resolver is given. Drawing changes nothing in the film: each success keeps a `lay` function, and
 * `actionsFor` runs these later against the film as it stands then. Aborting ends the whole run,
 * while other failures stay with their own line.
 */
import { messageOf } from '@/common/basics'
import { actionWith, type EditorAction, syncedReducer } from '@/common/editing'
import { canvasOf, type EditorState, type MediaItem } from '@/common/project'
import { inWords } from '@/common/reasons'
import { createQwenTransport, isCancel, type QwenTransport } from '@/making/model'
import type { PlanAssets } from '../../plan/assets'
import { type Drawer, drawClips, drawDocument, filmOf } from './draw'
import { clipActions, documentActions, earlierDrawing, pictureActions, placedAgain } from './lay'
import { type GrafikLine, grafikFallbackSlot, mergeGraphicSlots } from './line'

interface Drawn {
  line: GrafikLine
  /**
   * Takes the film and the line at the time of laying, since both may have changed since the
   * drawing was made.
   */
  lay: (state: EditorState, line: GrafikLine) => EditorAction[]
  layers: number
  missing?: readonly string[]
}

/** As layers, and where that fails as ordinary clips. */
async function buildGrafik(line: GrafikLine, state: EditorState, drawer: Drawer): Promise<Drawn> {
  const film = filmOf(state)
  try {
    const drawn = await drawDocument(line, film, drawer)
    const { layers, missing } = drawn
    return { line, layers, missing, lay: (now, at) => documentActions(now, at, drawn) }
  } catch (error) {
    // An abort also ends up here; without this check it would start a second drawing as clips.
    drawer.signal?.throwIfAborted()
    console.warn('[proGrafik] graphic document:', messageOf(error), '— drawing it as clips')
    const clips = await drawClips(line, film, drawer)
    const layers = clips.tracks.filter((track) => track.clips.length > 0).length
    return { line, layers, lay: (now, at) => clipActions(now, at, clips) }
  }
}

/** What can't be drawn is looked for. */
interface Options extends Pick<PlanAssets, 'resolveOutsideClips'> {
  transport?: QwenTransport
}

/** Has the assistant draw the graphics of a plan, one after the other. */
export const graphicAssets = ({
  transport = createQwenTransport(),
  resolveOutsideClips,
}: Options = {}): Required<Pick<PlanAssets, 'drawGraphics'>> => ({
  async drawGraphics({ graphics, slots, state, signal, onStatus, ...search }) {
    const lines = mergeGraphicSlots(graphics, slots)
    const drawn: Drawn[] = []
    const failed: { line: GrafikLine; error: string }[] = []
    for (const [index, line] of lines.entries()) {
      signal?.throwIfAborted()
      onStatus?.(`Grafik ${index + 1}/${lines.length}: „${line.name}“ wird gezeichnet…`)
      try {
        drawn.push(await buildGrafik(line, state, { transport, signal }))
      } catch (error) {
        signal?.throwIfAborted()
        failed.push({ line, error: inWords(error) })
      }
    }

    let media: EditorAction[] = []
    const reasons = new Map<string | undefined, string>()
    if (failed.length > 0 && resolveOutsideClips) {
      onStatus?.(`Grafik: ${failed.length} Bild(er) werden stattdessen gesucht…`)
      const { width, height } = canvasOf(state)
      const clips = failed.map(({ line }) => grafikFallbackSlot(line))
      try {
        const wish = { ...search, clips, portrait: height > width, onStatus, signal }
        const found = await resolveOutsideClips(wish)
        // These actions add the found media, and their payloads are read below as media items.
        media = found.actions
        for (const { name, error } of found.missed) reasons.set(name, error)
      } catch (error) {
        // A cancelled search ends the run. Any other failure becomes the reason given for each
        // graphic that was to be searched.
        if (isCancel(error)) throw error
        for (const { line } of failed) reasons.set(line.name, inWords(error))
      }
    }
    const items = [...state.media, ...media.map(({ payload }) => payload as MediaItem)]
    const filled = failed.flatMap(({ line, error }) => {
      // Found media come after those of the film, so taking the last match prefers a new picture
      // over an older one of the same name. Sound can't stand in for a graphic.
      const medium = items.findLast(({ name, type }) => name === line.name && type !== 'audio')
      if (!medium) return []
      return { line, error, lay: (now: EditorState, at: GrafikLine) => pictureActions(now, at, medium) }
    })
    const missed = failed.filter(({ line }) => !filled.some((one) => one.line === line))
    return {
      actionsFor(now, before, placed) {
        // Media go first, because the picture clips laid later refer to them.
        const actions = [...media]
        let film = now
        for (const { line: drawnFor, lay } of [...drawn, ...filled]) {
          // Lines are matched by `raw`, as the plan may have shifted them; one that was not placed
          // keeps its own time.
          const { atS, seconds } = placed.find(({ raw }) => raw === drawnFor.raw) ?? drawnFor
          const line = { ...drawnFor, atS, seconds }
          const clipIds = earlierDrawing(film, line).map(({ id }) => id)
          const gone =
            clipIds.length > 0 ? [actionWith('DELETE_SELECTED_CLIPS', { clipIds, forceRipple: false })] : []
          // The new drawing is laid into a film from which the earlier one is already gone, so it
          // can take the place that this frees.
          const laid = lay(gone.reduce(syncedReducer, film), line)
          // The moved place is read from `before`, because the earlier drawing may no longer be in
          // `now`.
          const all = [...gone, ...laid, ...placedAgain(laid, earlierDrawing(before, line))]
          // The next graphic has to see the tracks and clips of this one, or both could choose the
          // same spot.
          film = all.reduce(syncedReducer, film)
          actions.push(...all)
        }
        return actions
      },
      missed: missed.map(({ line: { name, raw }, error }) => ({
        name,
        raw,
        error: `${error}; ${reasons.get(name) ?? 'kein Bild gefunden'}`,
      })),
      report: [
        ...drawn.map(
          ({ line, layers, missing = [] }) =>
            `Grafik „${line.name}“: gezeichnet (${layers} Ebene(n))${missing.length > 0 ? `, aber nicht ganz: ${missing.join('; ')}` : ''}`,
        ),
        ...filled.map(
          ({ line, error }) =>
            `Grafik „${line.name}“: nicht gezeichnet (${error}) — stattdessen ein gesuchtes Bild`,
        ),
      ],
    }
  },
})
