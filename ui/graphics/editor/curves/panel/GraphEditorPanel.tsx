/*
 * Shows the curves of the selected layers with toolbar, entry list, grid, keys and time overlay.
 * The entries are derived from the composition and the selection, then reduced by those hidden in
 * the list; what remains decides which view is used. Zoom, pan and mode live in the graphic view
 * store, while the views of earlier choices are kept at module level, outside the component. Edits
 * made by the children go through one shared desk object.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import type { Size } from '@/common/geometry'
import { findComp, type GraphicCompBody } from '@/common/graphics'
import { TICKS_PER_SECOND } from '@/common/time'
import { cx, EmptyState, toggled, useInnerSize } from '@/ui/shell/kit'
import { type GraphicEditor, useGestureTransaction, useGraphicEditor } from '../../editing'
import { INSET, TimeOverlay } from '../../timeline'
import { graphicViewStore, useGraphicView } from '../../view'
import { type GraphEntry, graphEntries } from '../model/entries'
import { fitView, type GraphView } from '../model/plane'
import { EntryList } from './EntryList'
import { GraphCurves, GraphGrid } from './GraphCurves'
import type { GraphDesk } from './GraphDesk'
import { GraphToolbar } from './GraphToolbar'
import { KeyPoints } from './KeyPoints'
import { usePanning } from './usePanning'

/** How each choice of curves was looked at, for as long as the window is open. */
const views = new Map<string, GraphView>()
/**
 * Lives outside React like the map, so mounting the panel again with the same curves leaves the
 * view as it is.
 */
let shownKey: string | null = null
/**
 * The mode that belongs to `shownKey`. The toolbar writes a new mode into the store before the
 * effect runs, so the mode found there may already be that of the next choice.
 */
let shownMode: GraphView['mode'] = 'value'
/**
 * Beyond this the whole map is emptied, not just its oldest view.
 */
const MOST_VIEWS = 50

/** Other curves are brought into view; those that were there before come back as they were left. */
function useFitting(entries: readonly GraphEntry[], mode: GraphView['mode'], size: Size | null) {
  // The mode is part of the key, so the value graph and the speed graph of the same curves each
  // have their own zoom and pan.
  const key = entries.length > 0 ? [mode, ...entries.map(({ id }) => id)].join('\n') : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: `key` stands for the entries, whose values may change
  useEffect(() => {
    // With nothing shown, `shownKey` is left alone, so hiding all curves and showing the same ones
    // again does not move the view. While the size is unknown the effect waits and runs again once
    // it is measured; a later resize stops here because the key is the same.
    if (!key || !size || key === shownKey) return
    // Has to come before the next line, or the view that is being left would be thrown away as
    // well.
    if (views.size > MOST_VIEWS) views.clear()
    if (shownKey) views.set(shownKey, { ...graphicViewStore.get().graph, mode: shownMode })
    shownKey = key
    shownMode = mode
    // Must follow the saving above, which reads the old zoom and pan from the store.
    graphicViewStore.set({ graph: views.get(key) ?? fitView(entries, mode, size) })
  }, [key, size])
}

/** The animated values of the selected layers as curves that can be bent. */
export function GraphEditorPanel() {
  const graphic = useGraphicEditor()
  const { comp, compId } = graphic
  if (!comp || !compId) return <EmptyState icon="ssid_chart" message="Keine Komposition" className="m-auto" />
  return <Graph graphic={graphic} comp={comp} compId={compId} />
}

/**
 * A component of its own, so that its hooks run only once there is a composition and are not
 * skipped between renders.
 */
function Graph({ graphic, comp, compId }: { graphic: GraphicEditor; comp: GraphicCompBody; compId: string }) {
  const { run, can, getDoc } = graphic
  const area = useRef<HTMLDivElement>(null)
  const room = useInnerSize(area)
  // An area without width or height counts as not measured: nothing is fitted or drawn in it.
  const size = room.width > 0 && room.height > 0 ? room : null
  // Kept by entry id and local to this component, so it is gone after unmounting.
  const [hidden, setHidden] = useState<ReadonlySet<string>>(new Set())
  const selectedLayerIds = useGraphicView((view) => view.selectedLayerIds)
  const selectedKeyIds = useGraphicView((view) => view.selectedKeyIds)
  const view = useGraphicView(({ graph }) => graph)
  const { begin } = useGestureTransaction()
  // Gets the presses that keys and handles let through, which they do while space is held.
  const panning = usePanning(area)
  // Taken apart so that an equal frame rate in a new object does not create a new desk.
  const { num, den } = comp.fps
  // `getComp` looks the composition up when called, so a drag or command works from the document
  // of that moment and not from the one last rendered.
  const desk = useMemo<GraphDesk>(
    () => ({ compId, fps: { num, den }, run, can, begin, getComp: () => findComp(getDoc(), compId) }),
    [compId, num, den, run, can, begin, getDoc],
  )
  const entries = useMemo(() => graphEntries(comp, selectedLayerIds), [comp, selectedLayerIds])
  const shown = useMemo(() => entries.filter(({ id }) => !hidden.has(id)), [entries, hidden])
  const selected = useMemo(() => new Set(selectedKeyIds), [selectedKeyIds])
  // Given the shown entries, not all of them: hiding one curve counts as another choice and brings
  // its own view.
  useFitting(shown, view.mode, size)

  const toggle = (id: string) => setHidden(toggled(hidden, id))
  // The overlay expects a scroll position, not a pan, so it is handed the time that stands at
  // `INSET`. A pan equal to `INSET` gives a scroll of 0, and a pan one second's width further left
  // gives one second.
  return (
    <section aria-label="Diagrammeditor" data-gfx-key-scope="" className="flex min-h-0 flex-1 flex-col">
      <GraphToolbar
        desk={desk}
        mode={view.mode}
        selectedKeyIds={selectedKeyIds}
        canFit={shown.length > 0 && size !== null}
        onFit={() => size && graphicViewStore.set({ graph: fitView(shown, view.mode, size) })}
      />
      <div className="flex min-h-0 flex-1">
        {entries.length > 0 && <EntryList entries={entries} hidden={hidden} onToggle={toggle} />}
        <div
          ref={area}
          onPointerDown={panning.press}
          className={cx(
            'relative min-w-0 flex-1 touch-none select-none overflow-hidden bg-surface',
            panning.isGrabbed && 'cursor-grabbing',
          )}
        >
          {shown.length > 0 && size ? (
            <>
              <svg width={size.width} height={size.height} className="absolute inset-0">
                <title>Kurven</title>
                <GraphGrid view={view} size={size} fps={desk.fps} />
                <GraphCurves entries={shown} view={view} size={size} />
                {shown.map((entry) => (
                  <KeyPoints
                    key={entry.id}
                    entry={entry}
                    view={view}
                    selected={selected}
                    desk={desk}
                    isPanning={panning.isSpaceHeld}
                  />
                ))}
              </svg>
              <TimeOverlay
                view={{
                  pxPerSecond: view.zoom[0],
                  scrollTicks: ((INSET - view.pan[0]) / view.zoom[0]) * TICKS_PER_SECOND,
                }}
                duration={comp.duration}
                width={size.width}
              />
            </>
          ) : (
            <div className="grid h-full place-items-center">
              {entries.length > 0 ? (
                <EmptyState icon="visibility_off" message="Alle Eigenschaften ausgeblendet" />
              ) : (
                <EmptyState icon="ssid_chart" message="Keine animierten Eigenschaften">
                  <p className="text-xs">Wähle eine Ebene mit Keyframes aus.</p>
                </EmptyState>
              )}
            </div>
          )}
        </div>
      </div>
    </section>
  )
}
