/*
 * Shows the font catalogue as a grid of cards, each of which lays a title in its font on the
 * timeline. The built-in fonts are there at once and are replaced when the catalogue has loaded.
 * Category, search and favourites narrow the list, and only a growing first part of it is drawn
 * and has its fonts loaded. Stars live outside React, so a counter makes the panel notice them.
 */
import { memo, useCallback, useEffect, useMemo, useState } from 'react'
import { counted } from '@/common/basics'
import { FONT_CATEGORIES, FONT_LIBRARY, type FontLibraryEntry, fontFamilyStack } from '@/common/fonts'
import { useEditor } from '@/ui/editor/state'
import { useFontLoader } from '@/ui/shell/fonts'
import { cx, PlainButton, Spinner, StarButton } from '@/ui/shell/kit'
import { FavoritesManager } from '../favorites'
import { addInSight } from '../inSight'
import { Browser, useLookup } from '../library/Browser'
import { useInfiniteScrollSentinel } from '../scrollSentinel'
import { loadFontCatalog, shownFonts } from './catalog'
import { fontTitleActions } from './place'

/**
 * Cards added per step: 95 matches show as 40, 80 and then 95.
 */
export const FONTS_PAGE_SIZE = 40
/**
 * Fonts are starred by name under this kind.
 */
const KIND = 'fonts'
/**
 * Delay in milliseconds before the cards take the spinner's place.
 */
const DRAWN_AFTER_MS = 100

/**
 * The callbacks get the font passed in, so one function of each kind serves all cards.
 */
interface FontCardProps {
  font: FontLibraryEntry
  isLoaded: boolean
  isFavorite: boolean
  onAdd: (font: FontLibraryEntry) => void
  onStar: (font: FontLibraryEntry) => void
  /**
   * Gets null when the pointer leaves the card.
   */
  onHover: (font: FontLibraryEntry | null) => void
}

/**
 * Memoised because the panel renders again for each loaded font and each star, while few cards
 * change. Until its font is loaded, the preview is drawn faintly.
 */
const FontCard = memo(function FontCard(props: FontCardProps) {
  const { font, isLoaded, isFavorite, onAdd, onStar, onHover } = props
  return (
    <li className="group/tile relative min-w-0">
      <PlainButton
        title={`Titel in ${font.name} einfügen`}
        onClick={({ detail }) => detail < 2 && onAdd(font)}
        onPointerEnter={() => onHover(font)}
        onPointerLeave={() => onHover(null)}
        className="flex aspect-square w-full flex-col items-center justify-center gap-1 rounded-lg bg-surface-2 p-1 hover:ring-2 hover:ring-accent/60"
      >
        <span
          className={cx(
            'grow content-center text-[28px] leading-none transition-opacity',
            !isLoaded && 'opacity-40',
          )}
          style={{
            fontFamily: fontFamilyStack(font.name),
            letterSpacing: font.fallback === 'monospace' ? 0 : '-0.02em',
          }}
        >
          {font.preview}
        </span>
        <span className="w-full truncate text-center text-[11px] text-muted">{font.name}</span>
      </PlainButton>
      <StarButton isOn={isFavorite} onToggle={() => onStar(font)} on="picture" />
    </li>
  )
})

/** Fonts as titles that can be laid on the timeline. */
export function FontsPanel() {
  const editor = useEditor()
  const [fonts, setFonts] = useState<readonly FontLibraryEntry[]>(FONT_LIBRARY)
  const { search, setSearch, category, setCategory, frame } = useLookup('Schriften', 'all')
  const [count, setCount] = useState(FONTS_PAGE_SIZE)
  // Turns true once and stays so; later searches swap the cards without a spinner.
  const [isReady, setReady] = useState(false)
  // The value means nothing in itself; a change to it makes `filtered` read the favourites again.
  const [stars, redraw] = useState(0)
  const { loadedFonts, loadInitialFonts, loadFont, preloadFont, cancelPreload } = useFontLoader()

  useEffect(() => void loadFontCatalog().then(setFonts), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a star changes the favourites
  const filtered = useMemo(
    () => shownFonts(fonts, { category, search, favorites: FavoritesManager.getFavorites(KIND) }),
    [fonts, category, search, stars],
  )
  // Memoised for the effect below, which depends on its identity: a fresh slice on each render
  // would ask for the fonts and restart the timer each time.
  const shown = useMemo(() => filtered.slice(0, count), [filtered, count])
  // Runs for each new set of cards. The clean-up stops the old timer, so the delay counts from the
  // latest set.
  useEffect(() => {
    void loadInitialFonts(shown)
    const timer = setTimeout(() => setReady(true), DRAWN_AFTER_MS)
    return () => clearTimeout(timer)
  }, [shown, loadInitialFonts])

  // False until the cards are drawn; otherwise the sentinel could ask for more while only the
  // spinner is there.
  const hasMore = isReady && shown.length < filtered.length
  const showMore = useCallback(() => setCount((current) => current + FONTS_PAGE_SIZE), [])
  const sentinel = useInfiniteScrollSentinel({ onLoadMore: showMore, hasMore })
  // Wraps a setter so that a new search or category starts again with the first page and does not
  // keep a count that scrolling had raised.
  const fromTop = (choose: (value: string) => void) => (value: string) => {
    choose(value)
    setCount(FONTS_PAGE_SIZE)
  }

  // Loading is started but not awaited, so the title is laid at once. State and playhead are read
  // at the click, not at the render.
  const add = useCallback(
    ({ name, weights }: FontLibraryEntry) => {
      void loadFont(name, weights)
      addInSight(editor, fontTitleActions(editor.getState(), name, editor.playhead.getEditTime()))
    },
    [editor, loadFont],
  )
  // The toggle changes the store first; the redraw then lets both the favourites category and the
  // stars show it.
  const star = useCallback(({ name }: FontLibraryEntry) => {
    FavoritesManager.toggleFavorite(name, KIND)
    redraw((current) => current + 1)
  }, [])
  // Pointing at a card starts loading its font ahead of a click, and leaving it cancels that.
  const hover = useCallback(
    (font: FontLibraryEntry | null) => (font ? preloadFont(font.name, font.weights) : cancelPreload()),
    [preloadFont, cancelPreload],
  )
  return (
    <Browser
      {...frame}
      onSearch={fromTop(setSearch)}
      categories={FONT_CATEGORIES.map(({ id, name }) => ({ id, label: name }))}
      onCategory={fromTop(setCategory)}
      empty={isReady && filtered.length === 0 && { icon: 'text', message: 'Keine Schriftarten gefunden' }}
      hasMore={hasMore}
      sentinel={sentinel}
    >
      {!isReady ? (
        <Spinner />
      ) : (
        <>
          <p className="pb-2 text-[11px] text-muted">
            {counted(filtered.length, 'Schriftart', 'Schriftarten')}
          </p>
          <ul className="grid grid-cols-4 gap-2 @max-md:grid-cols-3 @max-xs:grid-cols-2">
            {shown.map((font) => (
              <FontCard
                key={font.name}
                font={font}
                isLoaded={loadedFonts.has(font.name)}
                isFavorite={FavoritesManager.isFavorite(font.name, KIND)}
                onAdd={add}
                onStar={star}
                onHover={hover}
              />
            ))}
          </ul>
        </>
      )}
    </Browser>
  )
}
