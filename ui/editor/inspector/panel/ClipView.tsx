/*
 * Shows everything that can be set on the selected clip: headings and tabs, a search field and the
 * sections of the open page. The category and tab come from the parent, and each section finds its
 * editor and clip services in contexts. There are two sets of these, one that changes only the
 * shown clip and one that also reaches the others meant with it; a section's ofOne flag picks
 * between them. Typing in the search field can move the panel to another page. A locked clip keeps
 * its sections in view but inert.
 */
import { Suspense, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { isClipLocked } from '@/common/editing'
import { INSPECTOR_CATEGORIES } from '@/common/panels'
import { type ClipExpression, clipKind, findClip, type TimelineClip } from '@/common/project'
import type { InspectorSection } from '@/ui/editor/features'
import { InspectorSearchContext, IsForMany, meantWith, SectionContext } from '@/ui/editor/kit'
import { EditorContext, useEditor, useEditorSelector, usePlayheadTime } from '@/ui/editor/state'
import {
  ChipTabs,
  EmptyState,
  Icon,
  PanelHeader,
  SearchField,
  SmallButton,
  UnderlineTabs,
} from '@/ui/shell/kit'
import { ExpressionOverlay } from '../expression/ExpressionOverlay'
import { sectionsAt } from '../sections/registry'
import { CaptionSection } from '../text/CaptionSection'
import { AlignButtons } from './AlignView'
import { AutoKeyframeButton } from './AutoKeyframeButton'
import { ClipContext, createClipServices } from './ClipContext'
import { cardSearchAt } from './cardSearch'
import { hasSectionOf, placeFor, type useChosenPlace } from './clipPlace'
import { findSectionPlace } from './findSection'
import { editorOfAll, meantNote } from './forAll'
import { useKeptScroll } from './keptScroll'

/** A caption has nothing but its words and their look. */
const CAPTION_SECTIONS: readonly Omit<InspectorSection, 'category' | 'tab'>[] = [
  { id: 'caption', words: 'untertitel', Section: CaptionSection },
]
/**
 * The empty lists hide the tabs and, with them, the search field, so the search text of a caption
 * stays empty.
 */
const NO_PLACE: ReturnType<typeof placeFor> = { categories: [], category: '', subtabs: [], tab: undefined }

/** Locked clips can be looked at, and freed. */
function LockNotice({ clip, isTrackLocked }: { clip: TimelineClip; isTrackLocked: boolean }) {
  const { dispatch } = useEditor()
  // Frees only the clip's own lock. A locked track would still hold it, which is why the button is
  // left out in that case.
  const unlock = () =>
    dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: { locked: false } } })
  return (
    <div className="my-2 flex items-center gap-2 rounded-lg bg-warning/15 px-3 py-2 text-xs">
      <Icon name="lock" size={16} />
      <span className="flex-1">
        {isTrackLocked ? 'Die Spur dieses Clips ist gesperrt.' : 'Dieser Clip ist gesperrt.'}
      </span>
      {!isTrackLocked && <SmallButton onClick={unlock}>Entsperren</SmallButton>}
    </div>
  )
}

/**
 * A component of its own, so that the playhead's ticks, up to four a second, render this one line
 * again and not the whole panel.
 */
function MeantNote({ clip, hasThese }: { clip: TimelineClip; hasThese(one: TimelineClip): boolean }) {
  const time = usePlayheadTime({ maxHz: 4 })
  const note = useEditorSelector((state) => meantNote(state, clip, hasThese, time))
  return <p className="text-[11px] text-muted">{note}</p>
}

interface ClipViewProps extends ReturnType<typeof useChosenPlace> {
  clip: TimelineClip
}

export function ClipView({ clip, chosen, choose }: ClipViewProps) {
  const editor = useEditor()
  const [search, setSearch] = useState('')
  // Null means that no overlay is open. An open one can still have null as its expression.
  const [edited, setEdited] = useState<{ property: string; expression: ClipExpression | null } | null>(null)
  const isCaption = Boolean(clip.captionData)
  const { category, tab, categories, subtabs } = isCaption ? NO_PLACE : placeFor(clip.type, chosen)
  const sections = isCaption ? CAPTION_SECTIONS : sectionsAt(clip.type, category, tab)
  // Decides which other clips share in an edit. Captions go only with captions. Other clips count
  // when they have the same type or a type that has a section of the open page, so the answer can
  // change with the tab.
  const hasThese = useCallback(
    (one: TimelineClip) => {
      if (isCaption || one.captionData) return isCaption && Boolean(one.captionData)
      return one.type === clip.type || hasSectionOf(one.type, sectionsAt(clip.type, category, tab))
    },
    [isCaption, clip.type, category, tab],
  )
  // What sections do when they come and go hangs on it: it stays the same while the clip is edited.
  const editorForAll = useMemo(() => editorOfAll(editor, clip.id, hasThese), [editor, clip.id, hasThese])
  // The plain editor goes into both sets, since createClipServices gathers the edits for all that
  // are meant before it applies them; only its dispatch is taken from editorForAll. The function
  // meant reads the state at each call, so a selection that has changed since the last render
  // counts.
  const { forOne, forAll } = useMemo(() => {
    const open = (property: string, expression: ClipExpression | null) => setEdited({ property, expression })
    const all = { editor: editorForAll, meant: () => meantWith(editor.getState(), clip, hasThese) }
    return {
      forOne: { editor, services: createClipServices(editor, clip, open) },
      forAll: { editor: editorForAll, services: createClipServices(editor, clip, open, all) },
    }
  }, [editor, editorForAll, clip, hasThese])
  const isTrackLocked = useEditorSelector((state) => Boolean(findClip(state.tracks, clip.id)?.track.locked))
  const isLocked = isTrackLocked || isClipLocked(clip)
  // Without a time, the note only tells whether there is anything to say. As a boolean it renders
  // the panel again only when that changes.
  const isForMany = useEditorSelector((state) => meantNote(state, clip, hasThese) !== null)

  const keptScroll = useKeptScroll(`${category}/${tab}`)

  const cardSearch = cardSearchAt(category, tab)
  // The page on which the search began, or null while nothing is searched. It is a ref because
  // setting it must not render anything.
  const searchedFrom = useRef<{ category: string; tab?: string } | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new text moves the panel
  useEffect(() => {
    // Clearing the text forgets where the search began but leaves the panel on the page it has
    // reached.
    if (!search) {
      searchedFrom.current = null
      return
    }
    // What the first letters led to says nothing about the whole word.
    searchedFrom.current ??= { category, tab }
    // Each text is judged from the starting page, not from where the last one led. If "a" moved
    // the panel and "ab" finds nothing, next falls back to from and the panel returns to where the
    // search began.
    const from = searchedFrom.current
    // Cards that match on the starting page win over sections elsewhere, so the panel stays there.
    const hasCards = cardSearchAt(from.category, from.tab)?.has(search)
    const next = (hasCards ? null : findSectionPlace(search, clip.type, categories, from)) ?? from
    if (next.category !== category || next.tab !== tab) choose(next.category, next.tab)
  }, [search])

  /** Who goes elsewhere wants to see all of it: what they looked for before would hide it. */
  const goTo = (next: string, nextTab?: string) => {
    // The emptied text runs the effect above, which then only forgets the starting page and leaves
    // the choice made here alone.
    setSearch('')
    choose(next, nextTab)
  }

  // The editor's context is replaced together with the clip's, so a section that calls useEditor
  // directly reaches the same clips as one that uses the services. The note about a single clip
  // appears only where other clips would otherwise be meant.
  const show = ({ id, words, ofOne, Section }: (typeof sections)[number]) => {
    const { editor, services } = ofOne ? forOne : forAll
    const note = ofOne && isForMany && 'Gilt nur für diesen Clip.'
    return (
      <EditorContext key={id} value={editor}>
        <ClipContext value={services}>
          <SectionContext value={{ words, note }}>
            <Section tab={tab} />
          </SectionContext>
        </ClipContext>
      </EditorContext>
    )
  }
  const kind = clipKind(clip)
  // What lies outside the sections gets the services for the shown clip alone. The lock notice and
  // the sections with ofProject stand outside the inert block, so they still work while the clip
  // is locked. The message that nothing was found shows through CSS when the element before it is
  // empty, because the sections decide for themselves what the search hides.
  return (
    <ClipContext value={forOne.services}>
      <InspectorSearchContext value={search}>
        <div className="flex h-full min-h-0 flex-col">
          <PanelHeader
            title={isCaption ? 'Untertitel' : (kind?.heading ?? kind?.name ?? clip.type)}
            subtitle={clip.title || clip.name}
            actions={<AutoKeyframeButton />}
          />
          <div className="flex shrink-0 flex-col gap-1 px-3 pb-2 empty:hidden">
            {isForMany && !isLocked && <MeantNote clip={clip} hasThese={hasThese} />}
            <AlignButtons />
          </div>
          {categories.length > 1 && (
            <UnderlineTabs
              // Four names fill the panel; icons would push the last one out of it.
              tabs={INSPECTOR_CATEGORIES.filter(({ id }) => categories.includes(id)).map(({ id, name }) => ({
                key: id,
                label: name,
              }))}
              activeKey={category}
              onChange={(next) => goTo(next)}
              ariaLabel="Kategorie"
            />
          )}
          {categories.length > 0 && (
            <div className="flex shrink-0 flex-col gap-2 px-3 pt-1 pb-2">
              {subtabs.length > 1 && (
                <ChipTabs
                  tabs={subtabs.map(({ id, name, icon }) => ({ key: id, label: name, icon }))}
                  activeKey={tab}
                  onChange={(next) => goTo(category, next)}
                  ariaLabel="Bereich"
                />
              )}
              <SearchField
                value={search}
                onChange={setSearch}
                placeholder={cardSearch?.placeholder}
                wrapper={false}
              />
            </div>
          )}
          <div
            key={`${category}/${tab}`}
            ref={keptScroll}
            className="clear-of-runs min-h-0 flex-1 overflow-y-auto border-line border-t px-3"
          >
            {isLocked && <LockNotice clip={clip} isTrackLocked={isTrackLocked} />}
            <Suspense fallback={null}>
              <IsForMany value={isForMany}>
                <div inert={isLocked} className="border-line inert:opacity-50 has-[+section]:border-b">
                  {sections.filter(({ ofProject }) => !ofProject).map(show)}
                </div>
                {sections.filter(({ ofProject }) => ofProject).map(show)}
              </IsForMany>
            </Suspense>
            {search && (
              <div className="hidden [:empty+&]:block">
                <EmptyState icon="search" message="Nichts gefunden" />
              </div>
            )}
            {sections.length === 0 && (
              <EmptyState icon="sliders" message="Dieser Clip hat hier keine Eigenschaften." />
            )}
          </div>
        </div>
        {edited && <ExpressionOverlay {...edited} editor={editorForAll} onClose={() => setEdited(null)} />}
      </InspectorSearchContext>
    </ClipContext>
  )
}
