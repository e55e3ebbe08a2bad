/*
 * Lists the document's compositions and shows the settings of the open one below. Two marks are
 * kept apart: highlighted is local state set by a click, while the active composition comes from
 * the editor and changes only by opening a row. Opening writes the view store first and then tells
 * the document through a command. A new composition takes its parameters from newCompParams, and
 * the same parameters decide whether the add button is enabled.
 */
import { useState } from 'react'
import type { GraphicComp } from '@/common/graphics'
import { cx, EmptyState, Icon, IconButton, PanelHeader, PlainButton } from '@/ui/shell/kit'
import { formatGraphicTimecode, useGraphicEditor } from '../editing'
import { newCompParams } from '../menus'
import { dragComposition, graphicViewStore } from '../view'
import { CompMotionBlurSettings } from './CompMotionBlurSettings'
import { CompSettings } from './CompSettings'

interface CompositionListItemProps {
  item: GraphicComp
  active: boolean
  highlighted: boolean
  onSelect: () => void
  onOpen: () => void
}

/**
 * Three decimals are enough to tell close rates apart: 30000/1001 reads 29,97p, but 30/1 reads
 * 30p.
 */
const rateLabel = ({ num, den }: GraphicComp['comp']['fps']) =>
  `${(Math.round((num / den) * 1000) / 1000).toLocaleString('de-DE')}p`

/**
 * A double click also fires onSelect for its clicks, so an opened row ends up highlighted as well.
 */
function CompositionListItem({ item, active, highlighted, onSelect, onOpen }: CompositionListItemProps) {
  const { width, height, fps, duration } = item.comp
  return (
    <PlainButton
      draggable
      aria-current={active || undefined}
      aria-pressed={highlighted}
      title="Doppelklick öffnet die Komposition · auf die Timeline ziehen fügt sie als Vorkomposition ein"
      onClick={onSelect}
      onDoubleClick={onOpen}
      onKeyDown={(event) => {
        if (event.key !== 'Enter') return
        // Keeps the button from turning Enter into a click, which would select the row on top of
        // opening it.
        event.preventDefault()
        onOpen()
      }}
      onDragStart={(event) => dragComposition(event.dataTransfer, item.id, item.name)}
      className={cx(
        'flex h-10 w-full shrink-0 items-center gap-2 rounded-md px-2 text-left -outline-offset-2 hover:bg-text/6',
        highlighted && 'bg-text/10',
        active && 'text-accent',
      )}
    >
      <Icon name="movie" size={16} className="shrink-0" />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-xs">{item.name}</span>
        <span className="block truncate font-mono text-[11px] text-muted tracking-tighter">
          {width}×{height} · {rateLabel(fps)} · {formatGraphicTimecode(duration, fps)}
        </span>
      </span>
    </PlainButton>
  )
}

export function ProjectPanel() {
  const { doc, comp, compId, run, can } = useGraphicEditor()
  // Lost when the panel unmounts. An id whose composition is gone does no harm, as it matches no
  // row.
  const [highlighted, setHighlighted] = useState<string | null>(null)
  // The document holds items of other kinds too, and without a document the list is empty.
  const items = (doc?.items ?? []).filter(({ kind }) => kind === 'comp')
  // Undefined when no composition is open, which hides both settings sections. They are keyed by
  // its id, so opening another one mounts them anew and no half-typed value is carried over. The
  // two keys differ because siblings may not share one.
  const active = items.find(({ id }) => id === compId)
  const fresh = newCompParams(comp)
  // Either true or the reason for the refusal, which then becomes the button's tooltip.
  const verdict = can('comp.new', fresh)

  const open = (id: string) => {
    // Selected layers and keys belong to the composition being left, so they are cleared in the
    // same write that switches over.
    graphicViewStore.set({ activeCompId: id, selectedLayerIds: [], selectedKeyIds: [] })
    // The view has switched by now even if the command isn't possible; in that case only the
    // document's own active composition stays as it was.
    if (can('comp.setActive', { compId: id }) === true) run('comp.setActive', { compId: id })
  }

  return (
    <>
      <PanelHeader
        icon="folder"
        title="Kompositionen"
        subtitle={items.length}
        className="border-line border-b"
        actions={
          <IconButton
            icon="add"
            size="xs"
            aria-label="Neue Komposition"
            title={verdict === true ? 'Neue Komposition' : verdict}
            disabled={verdict !== true}
            onClick={() => run('comp.new', fresh)}
          />
        }
      />
      <div className="flex min-h-0 flex-1 flex-col overflow-y-auto">
        <div className="shrink-0 grow p-1">
          {items.length === 0 && <EmptyState icon="movie" message="Keine Kompositionen" />}
          {items.map((item) => (
            <CompositionListItem
              key={item.id}
              item={item}
              active={item.id === compId}
              highlighted={item.id === highlighted}
              onSelect={() => setHighlighted(item.id)}
              onOpen={() => open(item.id)}
            />
          ))}
        </div>
        {active && <CompSettings key={`settings ${active.id}`} item={active} run={run} />}
        {active && <CompMotionBlurSettings key={active.id} item={active} run={run} can={can} />}
      </div>
    </>
  )
}
