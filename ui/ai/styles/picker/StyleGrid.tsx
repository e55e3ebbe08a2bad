/*
 * Shows video styles as picture tiles in a list box of two rows. Tiles hold no state and report
 * hover, focus and picks by style id. When the grid mounts, it scrolls the selected tile to the
 * middle and makes the vertical wheel scroll sideways. The centring happens once per mount, so a
 * caller that wants it for another list must remount the grid.
 */
import { memo, useEffect, useRef } from 'react'
import type { VideoStyle } from '@/common/generation'
import { cx, Icon, listen, PlainButton } from '@/ui/shell/kit'
import { StylePreview } from './StylePreview'

interface StyleTileProps {
  style: VideoStyle
  selected: boolean
  /**
   * Null means that the pointer left a tile. Focus reports an id as well, but losing focus reports
   * nothing.
   */
  onHover: (styleId: string | null) => void
  onPick: (styleId: string) => void
}

/**
 * The memo spares a tile only while both callbacks keep their identity between renders.
 */
const StyleTile = memo(function StyleTile({ style, selected, onHover, onPick }: StyleTileProps) {
  const { id, label } = style
  return (
    <PlainButton
      role="option"
      aria-selected={selected}
      title={label}
      data-style={id}
      onPointerEnter={() => onHover(id)}
      onPointerLeave={() => onHover(null)}
      onFocus={() => onHover(id)}
      onClick={() => onPick(id)}
      className={cx(
        'relative aspect-video w-50 overflow-hidden rounded-lg outline-offset-0',
        selected ? 'outline-2 outline-accent' : 'outline-text/25 hover:outline focus-visible:outline-2',
      )}
    >
      <StylePreview style={style} className="size-full" />
      <span className="absolute inset-x-0 bottom-0 truncate bg-linear-to-t from-black/80 to-transparent px-2 pt-5 pb-1.5 text-left font-medium text-white text-xs">
        {label}
      </span>
      {selected && <Icon name="check_circle" filled className="absolute top-1.5 right-1.5 text-accent" />}
    </PlainButton>
  )
})

interface StyleGridProps extends Pick<StyleTileProps, 'onHover' | 'onPick'> {
  styles: readonly VideoStyle[]
  value: string | null
}

/** A wall of pictures in two rows that scrolls sideways. */
export function StyleGrid({ styles, value, onHover, onPick }: StyleGridProps) {
  const wall = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const box = wall.current!
    const tile = box.querySelector<HTMLElement>('[aria-selected=true]')
    // A tile 200 wide at offset 1000 in a box 700 wide gives 1000 - 250 = 750. The box is
    // positioned, so offsetLeft counts from it. Without a selected tile the wall stays at its
    // start.
    if (tile) box.scrollLeft = tile.offsetLeft - (box.clientWidth - tile.clientWidth) / 2
    // React's own listener could not keep the page from scrolling.
    const onWheel = (event: WheelEvent) => {
      // A mostly sideways gesture already scrolls the wall, so the browser keeps it.
      if (Math.abs(event.deltaY) <= Math.abs(event.deltaX)) return
      event.preventDefault()
      box.scrollLeft += event.deltaY
    }
    // preventDefault works only in a listener that isn't passive. What listen returns serves as
    // the effect's cleanup.
    return listen(box, { wheel: onWheel }, { passive: false })
  }, [])
  return (
    <div
      ref={wall}
      role="listbox"
      aria-label="Stile"
      className="relative grid auto-cols-max will-change-scroll grid-flow-col grid-rows-2 gap-2 overflow-x-auto overscroll-contain p-1"
    >
      {styles.map((style) => (
        <StyleTile key={style.id} style={style} selected={style.id === value} {...{ onHover, onPick }} />
      ))}
    </div>
  )
}
