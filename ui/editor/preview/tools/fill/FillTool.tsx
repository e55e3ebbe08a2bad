import { simplifyPolyline } from '@/common/editing'
import type { Point } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { boundsOfPoints } from '../boxes'
import { listOf } from '../CanvasDrawing'
import { HandSurface, type HeldFilm, type LongToolProps, useHeldFilm } from '../handwork/HandTool'
import { useSearch } from '../handwork/useSearch'
import { useStroke } from '../handwork/useStroke'
import { sourceTimeAt } from '../tracking/sourcePlace'
import { fillClip } from './fillClip'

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
