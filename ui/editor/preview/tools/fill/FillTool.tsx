import { compositionWith, simplifyPolyline } from '@/common/editing'
import { isRemapped, mediumOf, type Point, type TimelineClip } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { importRender } from '@/ui/editor/media'
import { type EditorContextValue, useEditor } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { boundsOfPoints } from '../boxes'
import { listOf } from '../CanvasDrawing'
import { HandSurface, type HeldFilm, type LongToolProps, useHeldFilm } from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { useStroke } from '../handwork/useStroke'
import { sourceTimeAt } from '../tracking/sourcePlace'
import { filledPieces } from './filledSource'

const CHANGED = 'Der Clip wurde inzwischen geändert oder gesperrt. Der neue Film liegt bei den Medien.'

interface Hole {
  /** Source seconds of the picture in which it was drawn. */
  from: number
  /** Percent of the picture. */
  outline: Point[]
}

/** Has a clip play a copy of its film in which something is gone; the film itself stays in the pool. */
async function fillClip(
  editor: EditorContextValue,
  clip: TimelineClip,
  { from, outline }: Hole,
  { signal, onProgress }: { signal: AbortSignal; onProgress(percent: number): void },
) {
  const project = compositionWith(currentProject.get()!, clip.id)
  const medium = mediumOf(clip, editor.getState().media)
  const found = sourceStretchOf(clip, medium)
  if (medium?.traits?.hasAlpha) throw new Error('Durchsichtige Stellen gingen dabei verloren.')
  if (!found) throw new Error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
  // Times that were drawn freely mean the whole film.
  const stretch = isRemapped(clip) ? { ...found, start: 0 } : found
  const projectPath = editor.view.get().currentProjectPath
  const title = (clip.title || medium?.name || 'Clip').replace(/\.\w{2,4}$/, '')
  const name = `${title} ohne Entferntes`
  const place = await desktop().exportAPI.renderPath(name, projectPath)
  if (!place.success) throw new Error(place.error)
  const output = place.path
  const part = await desktop().motion.fill(
    { ...stretch, from, hole: outline, output },
    { signal, onProgress },
  )
  const filled = await importRender(editor, { path: output, name: `${name}.mp4`, type: 'video/mp4' })
  if (!filled) throw new Error('Der fertige Film konnte nicht ins Projekt übernommen werden.')
  const { actions, isWhole } = filledPieces(project.state(), clip, medium, filled, part)
  project.apply(actions, { label: 'Aus dem Bild entfernen' })
  if (!isWhole) throw new Error(CHANGED)
}

/** Percent of the picture; smaller things were only touched. */
const LEAST = 0.5

/** Takes a thing out of a film: it is circled once, and gone in all pictures. */
export function FillTool(props: LongToolProps) {
  const film = useHeldFilm('fill', props)
  return film && <FillSurface key={film.clip.id} {...props} {...film} />
}

function FillSurface({ clip, space, canvas, time, scale, pan, hold }: HeldFilm) {
  const editor = useEditor()
  const { progress, run } = useSearch({ hold })
  const stroke = useStroke()
  async function remove(outline: Point[]) {
    const hole = { from: sourceTimeAt(clip, time), outline }
    const isOpen = await run(
      'ContentAwareFill',
      'Die Stelle konnte nicht entfernt werden',
      async (watching) => {
        await fillClip(editor, clip, hole, watching)
        globalToast.success('Entfernt. Der Clip spielt jetzt eine Kopie ohne diese Stelle.')
        editor.dispatch({ type: 'SET_TOOL_MODE', payload: { mode: 'select' } })
      },
    )
    if (isOpen) stroke.drop()
  }
  function end() {
    const way = stroke.end()
    if (!way.length) return
    const outline = simplifyPolyline(way.map(space.toPicture), 0.15)
    const { width, height } = boundsOfPoints(outline)
    if (outline.length < 3 || Math.min(width, height) < LEAST) return stroke.drop()
    void remove(outline)
  }
  return (
    <HandSurface
      {...{ canvas, scale, pan }}
      testId="fill-tool"
      className={progress === null ? 'cursor-crosshair' : 'cursor-progress'}
      hint={
        progress === null
          ? 'Umfahre, was aus dem Film verschwinden soll'
          : `Wird entfernt… ${Math.round(progress)} %`
      }
      doneLabel="Abbrechen"
      onPress={(at) => progress === null && stroke.begin(at)}
      onMove={stroke.follow}
      onPointerUp={end}
      onPointerCancel={stroke.drop}
    >
      <polygon
        points={listOf(stroke.drawn)}
        className="fill-accent/20 stroke-accent"
        strokeWidth={2 / scale}
        strokeDasharray={`${6 / scale} ${4 / scale}`}
      />
    </HandSurface>
  )
}
