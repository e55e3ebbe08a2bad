import { type KeyboardEvent, type MouseEvent, useLayoutEffect, useRef, useState } from 'react'
import { fontFamilyStack } from '@/common/fonts'
import type { CraftOption, CraftQuestion } from '@/making/runs'
import { consume, cx, Icon, IconButton, PlainButton, ScrollRow, scrollsBy, whenResized } from '@/ui/shell/kit'

/** Enough to judge a font by. */
const specimenOf = (text = '') => text.trim().split(/\s+/).slice(0, 2).join(' ') || 'Aa Bb 123'

/** Stands inside of the card, which is a button itself. */
function PlayControl({ isPlaying, onPlay }: { isPlaying: boolean; onPlay: () => void }) {
  const play = (event: MouseEvent | KeyboardEvent) => {
    consume(event)
    onPlay()
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a button can't stand in another one
    <span
      role="button"
      tabIndex={0}
      className="mt-1 inline-flex items-center gap-1 rounded-full bg-text/8 px-2 py-0.5 text-[11px] hover:bg-text/15"
      onClick={play}
      onKeyDown={(event) => (event.key === 'Enter' || event.key === ' ') && play(event)}
    >
      <Icon name={isPlaying ? 'stop' : 'play_arrow'} size={14} />
      {isPlaying ? 'Stopp' : 'Anhören'}
    </span>
  )
}

const MORE_PX = 4
const DRAG_PX = 6

/** How far a row that is wider than its place can be moved. */
function useScrollState(questionId: string) {
  const row = useRef<HTMLDivElement>(null)
  const [more, setMore] = useState({ before: false, after: false })
  const measure = () => {
    const { scrollLeft = 0, scrollWidth = 0, clientWidth = 0 } = row.current ?? {}
    const next = { before: scrollLeft > MORE_PX, after: scrollWidth - clientWidth - scrollLeft > MORE_PX }
    setMore((now) => (now.before === next.before && now.after === next.after ? now : next))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another question has other cards, the chosen one far behind
  useLayoutEffect(() => {
    row.current!.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest', inline: 'center' })
    measure()
    return whenResized(row.current!, measure)
  }, [questionId])
  return { row, more, measure }
}

/** The row follows the mouse; letting go of it is no click on a card. */
function useDrag(row: { current: HTMLDivElement | null }) {
  const start = useRef<{ x: number; scroll: number } | null>(null)
  const [isDragged, setDragged] = useState(false)
  const end = () => {
    start.current = null
    if (isDragged) setTimeout(setDragged, 0, false)
  }
  return {
    isDragged,
    handlers: {
      onMouseDown(event: MouseEvent) {
        if (event.button === 0) start.current = { x: event.clientX, scroll: row.current!.scrollLeft }
      },
      onMouseMove({ clientX }: MouseEvent) {
        if (!start.current) return
        const moved = clientX - start.current.x
        if (!isDragged && Math.abs(moved) < DRAG_PX) return
        setDragged(true)
        row.current!.scrollLeft = start.current.scroll - moved
      },
      onMouseUp: end,
      onMouseLeave: end,
    },
  }
}

interface CarouselProps {
  question: CraftQuestion
  selectedId: string | null
  onPick: (id: string) => void
  playingId: string | null
  onPlay: (option: CraftOption) => void
}

/** What the user can choose from, side by side. */
export function Carousel({ question, selectedId, onPick, playingId, onPlay }: CarouselProps) {
  const { row, more, measure } = useScrollState(question.id)
  const { isDragged, handlers } = useDrag(row)
  const scroll = (direction: number) => {
    // With its buttons, of which one comes as the other goes: back is as far as it was there.
    const width = row.current?.parentElement?.clientWidth ?? 0
    row.current?.scrollBy({ left: direction * Math.max(160, width * 0.7), behavior: scrollsBy() })
  }
  const isWide = question.kind === 'topic' || question.kind === 'music'
  const specimen = question.preview?.text
  const card = (option: CraftOption) => {
    const { id, label, detail, fontFamily, sample } = option
    return (
      <PlainButton
        key={id}
        role="option"
        aria-selected={id === selectedId}
        onClick={() => onPick(id)}
        className={cx(
          'flex shrink-0 flex-col items-start rounded-lg border px-3 py-2 text-left text-[13px]',
          isWide ? 'w-56' : 'w-40',
          id === selectedId ? 'border-accent bg-accent/15' : 'border-line hover:bg-text/8',
        )}
      >
        {fontFamily && (
          <span
            className="mb-1 w-full truncate text-xl"
            style={{ fontFamily: fontFamilyStack(fontFamily, specimen) }}
          >
            {specimenOf(specimen)}
          </span>
        )}
        <span className="w-full font-medium wrap-anywhere">{label}</span>
        {detail && <span className="w-full text-[11px] text-muted wrap-anywhere">{detail}</span>}
        {sample && <PlayControl isPlaying={id === playingId} onPlay={() => onPlay(option)} />}
      </PlainButton>
    )
  }
  return (
    <div className="flex items-center gap-1">
      {more.before && (
        <IconButton icon="chevron_left" title="Vorherige Vorschläge" onClick={() => scroll(-1)} />
      )}
      <ScrollRow
        ref={row}
        role="listbox"
        aria-label="Vorschläge"
        onScroll={measure}
        {...handlers}
        className={cx('gap-2 p-0.5', isDragged && 'cursor-grabbing *:pointer-events-none')}
      >
        {question.options.map(card)}
      </ScrollRow>
      {more.after && <IconButton icon="chevron_right" title="Weitere Vorschläge" onClick={() => scroll(1)} />}
    </div>
  )
}
