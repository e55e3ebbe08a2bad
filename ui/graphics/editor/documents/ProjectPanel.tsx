import { useState } from 'react'
import { EmptyState, IconButton, PanelHeader } from '@/ui/shell/kit'
import { useGraphicEditor } from '../editing'
import { newCompParams } from '../menus'
import { graphicViewStore } from '../view'
import { CompMotionBlurSettings } from './CompMotionBlurSettings'
import { CompositionListItem } from './CompositionListItem'
import { CompSettings } from './CompSettings'

export function ProjectPanel() {
  const { doc, comp, compId, run, can } = useGraphicEditor()
  const [highlighted, setHighlighted] = useState<string | null>(null)
  const items = (doc?.items ?? []).filter(({ kind }) => kind === 'comp')
  const active = items.find(({ id }) => id === compId)
  const fresh = newCompParams(comp)
  const verdict = can('comp.new', fresh)

  const open = (id: string) => {
    graphicViewStore.set({ activeCompId: id, selectedLayerIds: [], selectedKeyIds: [] })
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
