import { useEffect, useMemo, useState } from 'react'
import type { ClipExpression, TimelineClip } from '@/common/project'
import { InspectorSearchContext } from '@/ui/editor/kit'
import { useEditor } from '@/ui/editor/state'
import { INSPECTOR_CATEGORIES, type InspectorTab } from '@/ui/editor/tables'
import { ChipTabs, EmptyState, PanelHeader, SearchField, UnderlineTabs } from '@/ui/shell/kit'
import { ExpressionOverlay } from '../expression/ExpressionOverlay'
import { sectionsAt } from '../sections/registry'
import { AutoKeyframeButton } from './AutoKeyframeButton'
import { ClipContext, createClipServices } from './ClipContext'
import { placeFor, type useChosenPlace } from './clipPlace'
import { findSearchPlace } from './searchIndex'

const TYPE_LABELS: Partial<Record<TimelineClip['type'], string>> = {
  video: 'Video',
  image: 'Bild',
  audio: 'Audio',
  text: 'Text',
  shape: 'Shape',
  sticker: 'Sticker',
}

const asTabs = (tabs: readonly InspectorTab[]) =>
  tabs.map(({ id, name, icon }) => ({ key: id, label: name, icon }))

interface ClipViewProps extends ReturnType<typeof useChosenPlace> {
  clip: TimelineClip
}

export function ClipView({ clip, chosen, choose }: ClipViewProps) {
  const editor = useEditor()
  const [search, setSearch] = useState('')
  const [edited, setEdited] = useState<{ property: string; expression: ClipExpression | null } | null>(null)
  const services = useMemo(
    () => createClipServices(editor, clip, (property, expression) => setEdited({ property, expression })),
    [editor, clip],
  )
  const { category, tab, categories, subtabs } = placeFor(clip.type, chosen)
  const sections = sectionsAt(clip.type, category, tab)

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new text moves the panel
  useEffect(() => {
    const found = findSearchPlace(search, categories, { category, tab })
    if (found) choose(found.category, found.sub)
  }, [search])

  return (
    <ClipContext value={services}>
      <InspectorSearchContext value={search}>
        <div className="flex h-full min-h-0 flex-col">
          <PanelHeader
            title={TYPE_LABELS[clip.type] ?? clip.type}
            subtitle={clip.title || clip.name}
            actions={<AutoKeyframeButton />}
          />
          {categories.length > 1 && (
            <UnderlineTabs
              // Four names fill the panel; icons would push the last one out of it.
              tabs={INSPECTOR_CATEGORIES.filter(({ id }) => categories.includes(id)).map(({ id, name }) => ({
                key: id,
                label: name,
              }))}
              activeKey={category}
              onChange={(next) => choose(next)}
              ariaLabel="Kategorie"
            />
          )}
          {categories.length > 0 && (
            <div className="flex shrink-0 flex-col gap-2 px-3 pt-1 pb-2">
              {subtabs.length > 1 && (
                <ChipTabs
                  tabs={asTabs(subtabs)}
                  activeKey={tab}
                  onChange={(next) => choose(category, next)}
                  ariaLabel="Bereich"
                />
              )}
              <SearchField value={search} onChange={setSearch} wrapper={false} />
            </div>
          )}
          <div
            key={`${category}/${tab}`}
            className="min-h-0 flex-1 overflow-y-auto border-line border-t px-3"
          >
            {sections.map(({ id, Section }) => (
              <Section key={id} tab={tab} />
            ))}
            {sections.length === 0 && (
              <EmptyState icon="sliders" message="Dieser Clip hat hier keine Eigenschaften." />
            )}
          </div>
        </div>
        {edited && <ExpressionOverlay {...edited} onClose={() => setEdited(null)} />}
      </InspectorSearchContext>
    </ClipContext>
  )
}
