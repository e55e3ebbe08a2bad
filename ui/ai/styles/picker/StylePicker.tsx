/*
 * Offers the video styles in a popover with search, categories and a wall of previews. Search text
 * and category narrow the list through findStyles, and a line below the wall describes the hovered
 * style or else the current one. The choice itself belongs to the caller: a pick goes out through
 * onChange, and the popover closes.
 */
import { useMemo, useState } from 'react'
import { STYLE_CATEGORIES, styleById, VIDEO_STYLES } from '@/common/generation'
import { Icon, PlainButton, SearchablePicker } from '@/ui/shell/kit'
import { StyleGrid } from './StyleGrid'
import { StylePreview } from './StylePreview'
import { ALL_STYLES, findStyles } from './search'

/**
 * ALL_STYLES is both the first entry and the category that is active at the start.
 */
const CATEGORIES = [{ id: ALL_STYLES, label: 'Alle' }, ...STYLE_CATEGORIES]
const HINT = 'Wie das Video AUSSIEHT — Look, Kamera und Farbe. Schlägt außerdem das passende Videomodell vor.'

interface StylePickerProps {
  /** Null where a video may have no style. */
  value: string | null
  onChange: (styleId: string) => void
  disabled?: boolean
}

/** Chooses how a video looks, from pictures. */
export function StylePicker({ value, onChange, disabled = false }: StylePickerProps) {
  const [search, setSearch] = useState('')
  // Category and search also form the grid's key, so changing either mounts a new grid, which
  // centres the selected tile in the new list.
  const [category, setCategory] = useState<string>(ALL_STYLES)
  const [hovered, setHovered] = useState<string | null>(null)
  // Hovering renders the picker again, but the memo keeps that from repeating the search.
  const styles = useMemo(() => findStyles(search, category), [search, category])
  // Null keeps the trigger at the palette icon and "Stil". An unknown id displays the first style
  // instead, while the grid still gets the raw value and so marks no tile.
  const current = value === null ? null : (styleById(value) ?? VIDEO_STYLES[0]!)
  // Falls back to the current style when the pointer is on no tile, and the line stays empty if
  // there is none either.
  const described = styleById(hovered) ?? current
  return (
    <SearchablePicker
      compact
      align="right"
      popoverWidth="min(720px, calc(100vw - 24px))"
      estimatedHeight={420}
      search={search}
      onSearchChange={setSearch}
      searchPlaceholder="Stil suchen…"
      categories={CATEGORIES}
      activeCategory={category}
      onCategoryChange={setCategory}
      categoriesScrollable
      empty={styles.length === 0}
      emptyText="Kein Stil gefunden."
      disabled={disabled}
      onOpenChange={(open) => {
        // Each opening starts with an empty search and no hovered style, but the category stays as
        // it was. Resetting the hover matters because a tile removed under the pointer may never
        // report that the pointer left.
        if (!open) return
        setSearch('')
        setHovered(null)
      }}
      renderTrigger={({ open, toggle }) => (
        <PlainButton
          disabled={disabled}
          title={HINT}
          aria-haspopup="dialog"
          aria-expanded={open}
          onClick={toggle}
          className="flex h-7 max-w-44 items-center gap-1.5 rounded-full px-2 text-muted text-xs not-disabled:hover:bg-text/8 not-disabled:hover:text-text disabled:opacity-50"
        >
          {current ? (
            <StylePreview key={current.id} style={current} className="h-4 w-7 shrink-0 rounded-sm" />
          ) : (
            <Icon name="palette" size={16} />
          )}
          <span className="truncate">{current?.label ?? 'Stil'}</span>
          <Icon name={open ? 'expand_less' : 'expand_more'} size={14} />
        </PlainButton>
      )}
    >
      {({ close }) => (
        <>
          <StyleGrid
            key={`${category} ${search}`}
            styles={styles}
            value={value}
            onHover={setHovered}
            onPick={(id) => {
              onChange(id)
              close()
            }}
          />
          <p className="line-clamp-2 min-h-9 px-2 pt-2 text-muted text-xs">
            {described && (
              <>
                <span className="font-medium text-text">{described.label}</span> · {described.hint}
              </>
            )}
          </p>
        </>
      )}
    </SearchablePicker>
  )
}
