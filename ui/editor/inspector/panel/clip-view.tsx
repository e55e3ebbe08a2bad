/*
 * Draws the inspector for one clip: a header, tabs for category and subtab, a search field and the
 * sections found at the chosen place. The place is kept in state as a mere wish, and useClipPlace
 * derives from it at each render a category and tab that the clip's type really has. Tab clicks, a
 * request from the editor view and a new search text all write that same state, so the latest one
 * wins. Sections receive no props; they are rendered inside contexts that carry the clip's
 * services and the search text.
 */
import { useEffect, useMemo, useState } from 'react'
import type { TimelineClip } from '@/common/project'
import { InspectorSearchContext } from '@/ui/editor/kit'
import { useEditor, useEditorView } from '@/ui/editor/state'
import {
  AUDIO_SUBTABS,
  INSPECTOR_CATEGORIES,
  INSPECTOR_TABS_BY_CLIP_TYPE,
  type InspectorTab,
  VIDEO_SUBTABS,
} from '@/ui/editor/tables'
import { ChipTabs, EmptyState, PanelHeader, SearchField, UnderlineTabs } from '@/ui/shell/kit'
import { sectionsAt } from '../sections/registry'
import { AutoKeyframeButton } from './auto-keyframe-button'
import { ClipContext, createClipServices } from './clip-context'
import { findSearchPlace } from './search-index'

const TYPE_LABELS: Partial<Record<TimelineClip['type'], string>> = {
  video: 'Video',
  image: 'Bild',
  audio: 'Audio',
  text: 'Text',
  shape: 'Shape',
  sticker: 'Sticker',
}

const SUBTABS: Record<string, readonly InspectorTab[]> = { video: VIDEO_SUBTABS, audio: AUDIO_SUBTABS }

const asTabs = (tabs: readonly InspectorTab[]) =>
  tabs.map(({ id, name, icon }) => ({ key: id, label: name, icon }))

const allCategories = INSPECTOR_CATEGORIES.map(({ id }) => id)

/** The categories that a clip type has and that hold something. Text and shapes stand in the picture too. */
function categoriesOf(type: TimelineClip['type']): string[] {
  // A type without an entry in the table is offered all categories, not none.
  const listed = INSPECTOR_TABS_BY_CLIP_TYPE[type] ?? allCategories
  const known = listed.filter((id) => allCategories.includes(id))
  return (known.length > 0 ? known : ['video']).filter((id) => sectionsAt(type, id).length > 0)
}

const subtabsOf = (type: TimelineClip['type'], category: string) =>
  (SUBTABS[category] ?? []).filter(({ id }) => sectionsAt(type, category, id).length > 0)

function useClipPlace(clip: TimelineClip, search: string) {
  const [place, setPlace] = useState<{ category: string; tab?: string }>({ category: '' })
  const request = useEditorView((view) => view.inspectorRequest)
  const categories = categoriesOf(clip.type)
  // The stored wish is not overwritten when this type lacks it. The initial '' matches nothing and
  // so leads to the first category.
  const category = categories.includes(place.category) ? place.category : (categories[0] ?? '')
  const subtabs = subtabsOf(clip.type, category)
  // Without subtabs this is undefined, and sectionsAt is then asked for the category as a whole.
  const tab = subtabs.find(({ id }) => id === place.tab)?.id ?? subtabs[0]?.id

  useEffect(() => {
    // Leaving out the tab lets the first subtab show. A category that this clip lacks may be
    // stored here, because the fallback above catches it at render.
    if (request?.category) setPlace({ category: request.category })
  }, [request])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new text moves the panel
  useEffect(() => {
    const found = findSearchPlace(search, category, tab)
    // A hit in a category that this clip does not have must not move the panel, or the fallback
    // would jump to the first category.
    if (found?.category && categories.includes(found.category))
      setPlace({ category: found.category, tab: found.sub })
  }, [search])

  return { category, tab, categories, subtabs, setPlace }
}

export function ClipView({ clip }: { clip: TimelineClip }) {
  const editor = useEditor()
  const [search, setSearch] = useState('')
  // Typing in the search field renders this component again; the memo keeps the context value the
  // same meanwhile, so its consumers are not updated for that reason.
  const services = useMemo(() => createClipServices(editor, clip), [editor, clip])
  const { category, tab, categories, subtabs, setPlace } = useClipPlace(clip, search)
  const sections = sectionsAt(clip.type, category, tab)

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
              tabs={asTabs(INSPECTOR_CATEGORIES.filter(({ id }) => categories.includes(id)))}
              activeKey={category}
              onChange={(next) => setPlace({ category: next })}
              ariaLabel="Kategorie"
            />
          )}
          {categories.length > 0 && (
            <div className="flex shrink-0 flex-col gap-2 px-3 pt-1 pb-2">
              {subtabs.length > 1 && (
                <ChipTabs
                  tabs={asTabs(subtabs)}
                  activeKey={tab}
                  onChange={(next) => setPlace({ category, tab: next })}
                  ariaLabel="Bereich"
                />
              )}
              <SearchField value={search} onChange={setSearch} wrapper={false} />
            </div>
          )}
          <div className="min-h-0 flex-1 overflow-y-auto border-line border-t px-3">
            {sections.map(({ id, Section }) => (
              <Section key={id} />
            ))}
            {sections.length === 0 && (
              <EmptyState icon="sliders" message="Dieser Clip hat hier keine Eigenschaften." />
            )}
          </div>
        </div>
      </InspectorSearchContext>
    </ClipContext>
  )
}
