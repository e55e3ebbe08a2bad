/*
 * Finds a font by search and category and hands its name to `onPick`, with a note below if the
 * current font can't be loaded. `FontMenu` holds the search and the category, filters the library
 * and draws a `FontRow` for each hit. The rows get a loader and a pick function that keep their
 * identity, so that `memo` can skip them; a ref leads from that pick function to the latest
 * `onPick`.
 */
import { memo, useEffect, useRef, useState } from 'react'
import {
  BUNDLED_FONT_WEIGHTS,
  FONT_CATEGORIES,
  FONT_LIBRARY,
  type FontLibraryEntry,
  type FontPickerCategory,
  fontFamilyStack,
  primaryFontFamily,
  searchFonts,
} from '@/common/fonts'
import { useFontLoader, useMissingFont } from '@/ui/shell/fonts'
import { cx, Icon, PlainButton, SearchablePicker } from '@/ui/shell/kit'

interface FontPickerProps {
  value?: string | null
  /** Several targets with different fonts. */
  mixed?: boolean
  /**
   * Leaves only the name as plain text, without a menu or a note on a missing font.
   */
  locked?: boolean
  /** For narrow rows. */
  compact?: boolean
  onPick: (font: string) => void
}

/**
 * Favorites get no entry here, and `isIn` has no case for them.
 */
const CATEGORIES = FONT_CATEGORIES.filter(({ id }) => id !== 'favorites').map(({ id, name }) => ({
  id,
  label: name,
}))

/**
 * 'subtitle' asks for a use, not a look: a font recommended for it is found there and under its
 * own category as well.
 */
const isIn = (category: FontPickerCategory) => (font: FontLibraryEntry) =>
  category === 'all' ||
  (category === 'subtitle' ? font.recommendedFor.includes('subtitle') : font.category === category)

interface FontRowProps {
  font: FontLibraryEntry
  isActive: boolean
  loader: Pick<ReturnType<typeof useFontLoader>, 'loadFont' | 'preloadFont' | 'cancelPreload'>
  onPick: (name: string) => void
}

/** Draws its name in the font: at once when that ships, else when the pointer rests on it. */
const FontRow = memo(function FontRow({ font, isActive, loader, onPick }: FontRowProps) {
  const row = useRef<HTMLButtonElement>(null)
  const { name } = font
  // Brings the chosen font into view when its row appears or becomes active; 'nearest' moves
  // nothing if it is visible already.
  useEffect(() => {
    if (isActive) row.current?.scrollIntoView({ block: 'nearest' })
  }, [isActive])
  useEffect(() => {
    // Rows of fonts that don't ship get no observer, so scrolling past them loads nothing.
    if (!BUNDLED_FONT_WEIGHTS[name] || !row.current) return
    const observer = new IntersectionObserver(([entry]) => {
      if (!entry?.isIntersecting) return
      // One sight is enough: without this, each return of the row into view would ask for the font
      // again.
      observer.disconnect()
      void loader.loadFont(name)
    })
    observer.observe(row.current)
    return () => observer.disconnect()
  }, [name, loader])
  return (
    <PlainButton
      ref={row}
      aria-pressed={isActive}
      title={name}
      onClick={() => onPick(name)}
      onPointerEnter={() => loader.preloadFont(name)}
      onPointerLeave={loader.cancelPreload}
      className={cx(
        'flex h-8 w-full items-center gap-2 rounded-md px-2 text-left',
        isActive ? 'bg-accent/18 text-accent' : 'hover:bg-text/8',
      )}
    >
      <span className="min-w-0 flex-1 truncate text-[15px]" style={{ fontFamily: fontFamilyStack(name) }}>
        {name}
      </span>
      {isActive && <Icon name="check" size={14} />}
    </PlainButton>
  )
})

/** A film must not have other letters than its maker believes. */
function MissingFontNote({ family }: { family: string }) {
  // Hooks must run on every render, so a font outside the library is passed as null instead of
  // skipping the call.
  const isListed = FONT_LIBRARY.some(({ name }) => name === family)
  if (!useMissingFont(isListed ? family : null)) return null
  return (
    <p role="status" className="text-[11px] text-muted">
      „{family}“ ließ sich nicht laden. Zu sehen ist eine andere Schrift.
    </p>
  )
}

/** Finds a font of the library by name, look or use. */
export const FontPicker = (props: FontPickerProps) => (
  <>
    <FontMenu {...props} />
    {!props.mixed && !props.locked && <MissingFontNote family={primaryFontFamily(props.value) || 'Inter'} />}
  </>
)

function FontMenu({ value, mixed = false, locked = false, compact = false, onPick }: FontPickerProps) {
  const [search, setSearch] = useState('')
  const [category, setCategory] = useState<FontPickerCategory>('all')
  const { loadFont, preloadFont, cancelPreload } = useFontLoader()
  // Keeps the functions of the first render. A new object each time would re-render the rows and
  // run their observer effects again.
  const [loader] = useState({ loadFont, preloadFont, cancelPreload })
  // The rows stay as they are while fonts arrive one after another.
  const latestPick = useRef<(font: string) => void>(onPick)
  // The outer arrow is only the initializer of the state; the inner one is kept and reads the ref
  // at the time of the click.
  const [pick] = useState(() => (font: string) => latestPick.current(font))
  // No value at all counts as Inter, here as in the note.
  const current = primaryFontFamily(value) || 'Inter'
  // The category narrows what the search found, so a font must fit both. A search of spaces alone
  // counts as none.
  const found = (search.trim() ? searchFonts(search.trim()) : FONT_LIBRARY).filter(isIn(category))
  // Has to stay below the hooks, as `locked` may change between renders.
  if (locked) return <span className="truncate text-xs">{mixed ? '—' : current}</span>
  const style = mixed ? undefined : { fontFamily: fontFamilyStack(value) }
  const small = ({ open, toggle }: { open: boolean; toggle: () => void }) => (
    <PlainButton
      title={mixed ? undefined : current}
      aria-label="Schrift"
      aria-haspopup="dialog"
      aria-expanded={open}
      onClick={toggle}
      className="flex h-6 w-full items-center gap-1 rounded-md bg-text/5 px-2 text-left text-xs hover:bg-text/8"
    >
      <span className="min-w-0 flex-1 truncate" style={style}>
        {mixed ? '—' : current}
      </span>
      <Icon name="expand_more" size={14} className="text-muted" />
    </PlainButton>
  )
  return (
    <SearchablePicker
      triggerText={mixed ? '—' : current}
      triggerTextStyle={style}
      {...(compact && { compact, align: 'right' as const, popoverWidth: 224, renderTrigger: small })}
      search={search}
      onSearchChange={setSearch}
      searchPlaceholder="Schrift suchen…"
      categories={CATEGORIES}
      activeCategory={category}
      onCategoryChange={(id) => setCategory(id as FontPickerCategory)}
      categoriesScrollable
      empty={found.length === 0}
      estimatedHeight={420}
      onOpenChange={(open) => !open && setSearch('')}
    >
      {({ close }) => {
        // Set again whenever the list is drawn, so that the unchanging `pick` closes the open menu
        // and calls the current `onPick`.
        latestPick.current = (font) => {
          close()
          onPick(font)
        }
        // With mixed targets no row is marked, even if `value` names a font.
        return found.map((font) => (
          <FontRow
            key={font.name}
            font={font}
            isActive={!mixed && font.name === current}
            loader={loader}
            onPick={pick}
          />
        ))
      }}
    </SearchablePicker>
  )
}
