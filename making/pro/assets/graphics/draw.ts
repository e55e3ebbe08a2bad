import { createShadow, dryRun } from '@/common/editing'
import { createGraphicDocument, findComp, fpsToRational, type GraphicDocument } from '@/common/graphics'
import { canvasOf, createEditorState, type EditorState } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import { runQwenAgentLoop, type Toolsets } from '@/making/agent'
import type { QwenTransport } from '@/making/model'
import { type Drawing, drawingOf, type GrafikLine } from './line'
import { grafikDocTask, grafikScriptTask, grafikTask } from './tasks'

export interface Drawer {
  transport: QwenTransport
  signal?: AbortSignal
}

const NOTHING = 'der Agent hat nichts gezeichnet'

/** Has the assistant work in a project of its own that nobody sees; answers what came of it. */
async function drawnBy(
  { transport, signal = new AbortController().signal }: Drawer,
  empty: EditorState,
  instruction: string,
  toolsets: Toolsets,
): Promise<{ state: EditorState; error: string; missing: readonly string[] }> {
  let missing: readonly string[] = []
  const desk = createShadow({
    path: '',
    id: null,
    signal,
    state: () => empty,
    apply() {},
    save: async () => false,
  })
  const result = await runQwenAgentLoop({
    project: desk,
    transport,
    instruction,
    toolsets,
    signal,
    // A script that is drawn again makes up for what the one before left out.
    onProgress(event) {
      if (event.kind === 'tool_call' && event.name === 'draw' && event.result.ok)
        missing = (event.result.problems as string[] | undefined) ?? []
    },
    // Whatever the account's service says of a film: this is none.
    check: async (state, steps) => dryRun(state, steps),
  })
  signal.throwIfAborted()
  return { state: desk.state(), error: result.kind === 'error' ? result.error : '', missing }
}

interface Film extends Pick<EditorState, 'media'> {
  canvas: { width: number; height: number }
  fps: number
}

export const filmOf = (state: EditorState): Film => ({
  media: state.media,
  canvas: canvasOf(state),
  fps: state.fps || state.canvasSettings?.fps || 30,
})

/** Pictures of the film can be drawn in it. */
const emptyProject = (
  { width, height }: Film['canvas'],
  { fps, media }: Film,
  seconds: number,
): EditorState => {
  const state = createEditorState()
  const canvasSettings = { ...state.canvasSettings, width, height, fps }
  return { ...state, media, canvasSettings, fps, projectDuration: seconds }
}

export interface DrawnDocument {
  doc: GraphicDocument
  drawing: Drawing
  layers: number
  /** What of its script could not be drawn. */
  missing: readonly string[]
}

/** Draws a graphic as layers that can be edited later. */
export async function drawDocument(line: GrafikLine, film: Film, drawer: Drawer): Promise<DrawnDocument> {
  const drawing = drawingOf(line, film.canvas)
  const graphicDocument = createGraphicDocument({
    width: drawing.width,
    height: drawing.height,
    fps: fpsToRational(film.fps),
    duration: secondsToTicks(line.seconds),
    background: drawing.background ?? 'transparent',
  })
  const empty = { ...emptyProject(drawing, film, line.seconds), graphicDocument }
  const { state, error, missing } = drawing.script
    ? await drawnBy(drawer, empty, grafikScriptTask(line, drawing), { graphics: true, script: true })
    : await drawnBy(drawer, empty, grafikDocTask(line, drawing), { graphics: true, drawing: true })
  const doc = state.graphicDocument as GraphicDocument
  const layers = findComp(doc, doc.settings.activeCompId)?.layers.length ?? 0
  if (layers === 0) throw new Error(error || NOTHING)
  return { doc, drawing, layers, missing }
}

/** Draws it as ordinary clips, where layers did not work out. */
export async function drawClips(line: GrafikLine, film: Film, drawer: Drawer): Promise<EditorState> {
  const { canvas } = film
  const empty = emptyProject(canvas, film, line.seconds)
  const { state, error } = await drawnBy(drawer, empty, grafikTask(line, canvas), { drawing: true })
  if (state.tracks.every(({ clips }) => clips.length === 0)) throw new Error(error || NOTHING)
  return state
}
