/*
 * Lays out the editor window: a column of upper tier, dock and timeline, with the right sidebar
 * beside it. Features decide what stands in each slot, and `Slot` draws those panels whose
 * `isShown` accepts the state. Sizes go round in a circle: the resizers write to the stored layout
 * through `updateLayout`, and `frameSizes` turns that layout into the widths and heights drawn
 * here.
 */
import { useMemo } from 'react'
import type { SidePanelKey } from '@/common/panels'
import { type PanelSlot, panelsIn, sidePanels } from '@/ui/editor/features'
import { useWindowHeight } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { cx } from '@/ui/shell/kit'
import { MediaDock, SideDock } from '../docks/docks'
import { TierResizer, WidthResizer } from '../docks/resizers'
import { frameSizes, LEFT_WIDTH, RIGHT_WIDTH } from '../layout/frameSizes'
import { ProgramMonitor } from '../monitor/ProgramMonitor'
import { LazyPanel } from './LazyPanel'

function Slot({ name }: { name: PanelSlot }) {
  // The keys are joined to one string because strings compare by value: as long as the same panels
  // show, the selector gives an equal result, where a new array would differ each time. A key must
  // therefore contain no space, or the split below would tear it apart.
  const shown = useEditorSelector((state) =>
    panelsIn(name)
      .filter(({ isShown }) => !isShown || isShown(state))
      .map(({ key }) => key)
      .join(' '),
  )
  return panelsIn(name)
    .filter(({ key }) => shown.split(' ').includes(key))
    .map((entry) => <LazyPanel key={entry.key} definition={entry} />)
}

/**
 * Taken off the tier's height before the monitor's width is worked out, so that the picture below
 * the title gets 16:9. A tier 392 high leaves 360, which gives a basis of 640.
 */
const MONITOR_TITLE_HEIGHT = 32

/** A dock takes its height from the upper tier: the timeline keeps its bars and three tracks, in low windows one. */
const useHasDock = () =>
  useEditorSelector((state) => panelsIn('dock').some(({ isShown }) => !isShown || isShown(state)))

function UpperTier() {
  const hasDock = useHasDock()
  const { updateLayout } = useEditor()
  const sizes = useEditorView(({ currentLayout }) => currentLayout)
  const windowHeight = useWindowHeight()
  const { upperTierHeight, leftWidth, showLeft } = frameSizes(sizes, undefined, windowHeight)
  // Without a media panel the dock goes, and its resizer with it, whatever the layout says.
  const hasMedia = panelsIn('media').length > 0
  return (
    <div
      className={cx('flex overflow-x-auto overflow-y-hidden', hasDock ? 'min-h-50 shrink-[999]' : 'shrink-0')}
      style={{ height: upperTierHeight }}
    >
      {showLeft && hasMedia && (
        <>
          <MediaDock width={leftWidth}>
            <Slot name="media" />
          </MediaDock>
          <WidthResizer
            side="left"
            min={LEFT_WIDTH.min}
            max={LEFT_WIDTH.max}
            label="Breite der Medienleiste"
            onResize={(leftSidebarWidth) => updateLayout({ leftSidebarWidth })}
          />
        </>
      )}
      <Slot name="source" />
      {/* Takes all room that the others leave. */}
      <div
        className="flex min-w-64 shrink-[100] grow-[999]"
        style={{ flexBasis: ((upperTierHeight - MONITOR_TITLE_HEIGHT) * 16) / 9 }}
      >
        <ProgramMonitor>
          <Slot name="program" />
        </ProgramMonitor>
      </div>
      <Slot name="upper" />
    </div>
  )
}

function RightSidebar() {
  const { updateLayout, setRightPanelTab } = useEditor()
  const layout = useEditorView(({ currentLayout }) => currentLayout)
  const activeTab = useEditorView(({ rightPanelTab }) => rightPanelTab)
  const isGraphic = useEditorView(({ projectManifest }) => projectManifest?.project_type === 'graphic')
  const tabs = useMemo(() => availableSidePanels(isGraphic), [isGraphic])
  // A stored tab may name a panel that no feature brings; the first side panel then takes its
  // place. With no side panels at all this is undefined, and the sidebar draws nothing.
  const definition = sidePanels().find(({ key }) => key === activeTab) ?? sidePanels()[0]
  // The least width belongs to the panel that shows, so changing the tab can change the width of
  // the sidebar.
  const { rightWidth, showRight } = frameSizes(layout, definition?.minWidth)
  if (!showRight || !definition) return null
  return (
    <>
      <WidthResizer
        side="right"
        min={definition.minWidth}
        max={RIGHT_WIDTH.max}
        label="Breite des rechten Panels"
        onResize={(rightSidebarWidth) => updateLayout({ rightSidebarWidth })}
      />
      <SideDock
        tabs={tabs}
        activeTab={definition.key}
        onChangeTab={(key) => setRightPanelTab(key as SidePanelKey)}
        title={definition.label}
        width={rightWidth}
      >
        <LazyPanel key={definition.key} definition={definition} />
      </SideDock>
    </>
  )
}

/**
 * Drops a panel only if it is marked `videoOnly` and the project is a graphic; panels without the
 * mark stay in both kinds.
 */
export const availableSidePanels = (isGraphic: boolean) =>
  sidePanels().filter(({ videoOnly }) => !(videoOnly && isGraphic))

export function PanelFrame() {
  const { updateLayout } = useEditor()
  const hasDock = useHasDock()
  // With a dock the timeline keeps at least 19rem, or less in low windows. At 16px per rem, a
  // window 700 high gives the smaller of 304 and 252, thus 252; from 752 upwards it is 304.
  return (
    <div className="flex min-h-0 flex-1">
      <div className="flex min-w-0 flex-1 flex-col">
        <UpperTier />
        <TierResizer onResize={(upperTierHeight) => updateLayout({ upperTierHeight })} />
        <Slot name="dock" />
        <div className={cx('flex-1', hasDock ? 'min-h-[min(19rem,calc(100vh-28rem))]' : 'min-h-0')}>
          <Slot name="timeline" />
        </div>
      </div>
      <RightSidebar />
    </div>
  )
}
