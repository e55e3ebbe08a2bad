import type { KeyboardEvent, MouseEvent } from 'react'
import { fontFamilyStack } from '@/common/fonts'
import type { CraftOption } from '@/making/runs'
import { consume, cx, Icon, PlainButton } from '@/ui/shell/kit'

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

interface OptionCardProps {
  option: CraftOption
  isWide: boolean
  specimen?: string
  isSelected: boolean
  isPlaying: boolean
  onPick: () => void
  onPlay: () => void
}

export function OptionCard({ option, isWide, specimen, isSelected, isPlaying, ...on }: OptionCardProps) {
  const { label, detail, fontFamily, sample } = option
  return (
    <PlainButton
      role="option"
      aria-selected={isSelected}
      onClick={on.onPick}
      className={cx(
        'flex shrink-0 flex-col items-start rounded-lg border px-3 py-2 text-left text-[13px]',
        isWide ? 'w-56' : 'w-40',
        isSelected ? 'border-accent bg-accent/15' : 'border-line hover:bg-text/8',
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
      {sample && <PlayControl isPlaying={isPlaying} onPlay={on.onPlay} />}
    </PlainButton>
  )
}
