/*
 * Lays out the open composition with layer heads on the left, time lanes on the right, a ruler
 * above and an overlay across the lanes. `useTimelineDesk` makes the desk, the bundle of commands
 * and document readers that rows, lanes and menus share through `DeskContext`. The layers are
 * turned into a flat list of lines with tops and heights, of which those in the visible stretch
 * are drawn. The head and lane widths are worked out once here and passed on, which keeps heading,
 * rows, overlay and resize handle in line.
 */
import { useCallback, useMemo, useRef, useState } from 'react'
import { canRunGraphicCommand, findComp, type GraphicCompBody } from '@/common/graphics'
import { ResizeHandle } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { cx, EmptyState, toggled } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'
import {
  currentGraphicView,
  type GraphicEditor,
  useGestureTransaction,
  useGraphicEditor,
} from '../../editing'
import { useSeekTicks } from '../../properties'
import { graphicViewStore, useGraphicView } from '../../view'
import { DeskContext, type TimelineDesk } from '../desk'
import { KeyframeContextMenu } from '../keys/KeyframeContextMenu'
import { CELL_CLASS, LEAD_CLASS, NAME_CLASS, namesOf } from '../layers/LayerRowHeader'
import { TimeOverlay } from '../ruler/TimeOverlay'
import { TimeRuler } from '../ruler/TimeRuler'
import { LineRow } from './LineRow'
import { heightOf, lineAt, timelineLines } from './lines'
import { Toolbar } from './Toolbar'
import { useCompositionDrop } from './useCompositionDrop'
import { useReorder } from './useReorder'
import { useTimeView } from './useTimeView'
import { useWindow } from './useWindow'

const START_HEAD_WIDTH = 690
/** Of the panel, at the start: a small window needs room for time. */
const MOST_OF_HEAD = 0.45
const LEAST_PANE = 240

/** Layers over time, with everything in them that can be set. */
export function GraphicTimelinePanel() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  if (!comp || !compId)
    return <EmptyState icon="view_timeline" message="Keine Komposition" className="m-auto" />
  // Keyed by composition, so switching to another mounts a new timeline, and state such as an open
  // keyframe menu isn't carried over.
  return <LayerTimeline key={compId} graphic={graphic} comp={comp} compId={compId} />
}

interface LayerTimelineProps {
  graphic: GraphicEditor
  comp: GraphicCompBody
  compId: string
}

/**
 * The desk is a context value: a new object would redraw whatever calls `useDesk`, memoised rows
 * included. It therefore holds no document, only functions that read the current one when called,
 * and so can stay the same through edits.
 */
function useTimelineDesk({ graphic, comp, compId }: LayerTimelineProps) {
  const editor = useEditor()
  const { run, getDoc } = graphic
  const { begin } = useGestureTransaction()
  const seekTicks = useSeekTicks(comp)
  const [keyMenu, openKeyMenu] = useState<{ x: number; y: number } | null>(null)
  // The name contains the compId, so compositions don't share their closed groups.
  const [closed, setClosed] = useKept<ReadonlySet<string>>(`${compId} closed`, new Set())
  // Taken apart into two numbers, which the memo compares by value; a new but equal `fps` object
  // doesn't renew the desk.
  const { num, den } = comp.fps
  const desk = useMemo<TimelineDesk>(
    () => ({
      compId,
      fps: { num, den },
      run,
      // Document and view are both read at the call, so the verdict fits the present state and not
      // that of the last render.
      can: (id, params = {}) => canRunGraphicCommand(getDoc(), { id, params }, currentGraphicView(editor)),
      getDoc,
      // Handlers should ask here each time instead of holding on to a composition, which is out of
      // date after the next edit.
      getComp: () => findComp(getDoc(), compId),
      begin,
      seekTicks,
      openKeyMenu,
      toggleGroup: (uid) => setClosed((old) => toggled(old, uid)),
    }),
    [editor, compId, num, den, run, getDoc, begin, seekTicks, setClosed],
  )
  // A state setter keeps its identity, so the callback needs no dependencies.
  return { desk, closed, keyMenu, closeKeyMenu: useCallback(() => openKeyMenu(null), []) }
}

function LayerTimeline(props: LayerTimelineProps) {
  const { comp } = props
  const panel = useRef<HTMLDivElement>(null)
  // The scroller is the visible window; the body inside it is as high as all lines together.
  // `useWindow` looks at the former, `useReorder` gets the latter.
  const scroller = useRef<HTMLDivElement>(null)
  const body = useRef<HTMLDivElement>(null)
  const { desk, closed, keyMenu, closeKeyMenu } = useTimelineDesk(props)
  const hideShy = useGraphicView((view) => view.hideShy)
  const expanded = useGraphicView((view) => view.expanded)
  const selectedLayerIds = useGraphicView((view) => view.selectedLayerIds)
  const dock = useGraphicView((view) => view.dock)
  const room = useWindow(scroller)
  const startWidth = Math.min(START_HEAD_WIDTH, Math.round(room.width * MOST_OF_HEAD))
  // The width set by hand goes before the starting one, and both panes are to keep 240px. In a
  // room of 1200 the start is min(690, 540) = 540, and a stored 1100 is cut to 960. Below 480
  // there isn't room for both and the heads win: a room of 400 gives them 240 and leaves the lanes
  // 160.
  const headWidth = Math.max(LEAST_PANE, Math.min(dock.sizes.layers ?? startWidth, room.width - LEAST_PANE))
  // Stays at zero where the room is narrower than the heads, as a width can't be negative.
  const laneWidth = Math.max(0, room.width - headWidth)
  const { view, change } = useTimeView(props.compId, panel, { duration: comp.duration, laneWidth, headWidth })
  const lines = useMemo(
    () => timelineLines(comp, hideShy, expanded, closed),
    [comp, hideShy, expanded, closed],
  )
  // Height of all lines, not just the drawn ones, so the scrollbar fits the whole list; the drawn
  // rows are placed by their own `top`.
  const height = heightOf(lines)
  const reorder = useReorder(body, lines, desk)
  const drop = useCompositionDrop(desk)
  // `room.from` and `room.to` bound the visible stretch. `slice` leaves out its end, so the + 1
  // keeps the line at the lower edge, which may be half in view. An empty list is handled apart,
  // having no line to find.
  const drawn = lines.length > 0 ? lines.slice(lineAt(lines, room.from), lineAt(lines, room.to) + 1) : []

  // The resize handle finds its target by position in the page: the first child of the heading
  // row, which must remain the first element beside the scroller. An element put before either of
  // them would make the handle measure the wrong one. The overlay's wrapper takes no pointer
  // events, so presses pass through it to the bars and keys below.
  return (
    <DeskContext value={desk}>
      <section
        ref={panel}
        aria-label="Ebenen"
        data-gfx-key-scope=""
        {...drop.handlers}
        className={cx(
          'relative flex min-h-0 flex-1 flex-col',
          drop.isOver && 'ring-2 ring-accent ring-inset',
        )}
      >
        <Toolbar
          comp={comp}
          pxPerSecond={view.pxPerSecond}
          onSeek={desk.seekTicks}
          onZoom={(pxPerSecond) => change((old) => ({ ...old, pxPerSecond }))}
        />
        <div className="relative flex min-h-0 flex-1 flex-col">
          <div className="flex h-7 shrink-0 border-line border-b text-[11px] text-muted">
            <div className="flex shrink-0 items-center overflow-hidden" style={{ width: headWidth }}>
              <span className={LEAD_CLASS}>Schalter</span>
              <span className={cx('truncate', NAME_CLASS)}>Ebenenname</span>
              <span className={CELL_CLASS}>Modus</span>
              <span className={CELL_CLASS}>Matte</span>
              <span className={CELL_CLASS} title="Übergeordnet">
                Überg.
              </span>
            </div>
            <TimeRuler
              fps={desk.fps}
              duration={comp.duration}
              view={view}
              laneWidth={laneWidth}
              workArea={comp.workArea}
              onSeek={desk.seekTicks}
            />
          </div>
          <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden">
            <div
              ref={body}
              className="relative min-h-full"
              style={{ height }}
              onPointerDown={({ button, target, currentTarget }) => {
                // Beside all layers, as beside all of them in the picture.
                if (button === 0 && target === currentTarget) graphicViewStore.set(NOTHING_SELECTED)
              }}
            >
              {drawn.map(({ layer, row, top, height: lineHeight }) => (
                <LineRow
                  key={row ? `${layer.id}/${row.uid}` : layer.id}
                  layer={layer}
                  row={row}
                  top={top}
                  height={lineHeight}
                  headWidth={headWidth}
                  laneWidth={laneWidth}
                  view={view}
                  selected={selectedLayerIds.includes(layer.id)}
                  isOpen={row ? !closed.has(row.uid) : expanded[layer.id] === true}
                  {...(row ? NO_NAMES : namesOf(comp, layer))}
                  dropEdge={
                    !row && reorder.edge?.layerId === layer.id
                      ? reorder.edge.after
                        ? 'after'
                        : 'before'
                      : null
                  }
                  onReorderStart={reorder.start}
                />
              ))}
              {lines.length === 0 && (
                <div style={{ width: headWidth }}>
                  <EmptyState icon="layers" message="Keine Ebenen" />
                </div>
              )}
            </div>
          </div>
          <div
            className="pointer-events-none absolute top-7 bottom-0"
            style={{ left: headWidth, width: laneWidth }}
          >
            <TimeOverlay view={view} duration={comp.duration} width={laneWidth} />
          </div>
          <div className="absolute inset-y-0 -ml-[3px] flex" style={{ left: headWidth }}>
            <ResizeHandle
              axis="x"
              label="Breite der Ebenenliste"
              target={() => scroller.current?.parentElement?.firstElementChild?.firstElementChild ?? null}
              min={LEAST_PANE}
              max={() => room.width - LEAST_PANE}
              onResize={(layers) =>
                graphicViewStore.set({ dock: { ...dock, sizes: { ...dock.sizes, layers } } })
              }
            />
          </div>
        </div>
        {keyMenu && <KeyframeContextMenu at={keyMenu} onClose={closeKeyMenu} />}
      </section>
    </DeskContext>
  )
}

/**
 * Fills the name props for property rows, which have no matte or parent to show. Both constants
 * stand below the code that uses them, which works because they are read on render or press, after
 * the module has loaded.
 */
const NO_NAMES = { matte: '', parent: '' }
/**
 * Layers and keys are cleared in a single `set`, so there is no state between in which keys are
 * still selected without their layers.
 */
const NOTHING_SELECTED = { selectedLayerIds: [], selectedKeyIds: [] }
