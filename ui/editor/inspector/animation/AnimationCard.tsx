import { type CSSProperties, memo, type ReactNode, useState } from 'react'
import {
  animationStateToCss,
  evaluateAnimationPreset,
  evaluateComboPreset,
  findComboPreset,
} from '@/common/animations'
import { useElapsed } from '@/ui/editor/kit'
import { PREVIEW_PICTURES, previewPictureIndex } from '@/ui/pictures'
import { cx, Icon, PlainButton } from '@/ui/shell/kit'
import type { CatalogPreset } from './slots'

/** Runs while the pointer rests on a card; the end of a way in or out holds as long as the way took. */
export function usePlayback(
  isPlaying: boolean,
  { category, defaultDurationMs: length }: { category: string; defaultDurationMs: number },
) {
  const isLoop = category === 'loop'
  const elapsed = useElapsed(isPlaying) % (isLoop ? length : 2 * length)
  return isLoop || elapsed < length ? elapsed / length : 1
}

/** How a preset's sample looks on its way. The moves are made for a film; a card is much smaller. */
function styleAt({ id, defaultDurationMs }: CatalogPreset, progress: number): CSSProperties {
  const options = { durationMs: defaultDurationMs, intensity: 100 }
  const state = findComboPreset(id)
    ? progress < 0.5
      ? evaluateComboPreset(id, 'in', progress * 2, options)
      : evaluateComboPreset(id, 'out', progress * 2 - 1, options)
    : evaluateAnimationPreset(id, progress, options)
  return animationStateToCss({
    ...state,
    translateX: state.translateX / 4,
    translateY: state.translateY / 4,
  })
}

export const ChosenMark = () => (
  <span className="absolute top-1 left-1 flex size-4 items-center justify-center rounded-full bg-accent text-on-accent">
    <Icon name="check" size={12} />
  </span>
)

interface CardFrameProps {
  label: string
  isSelected: boolean
  disabled?: boolean
  onClick: () => void
  onHover?: (isOver: boolean) => void
  children: ReactNode
}

/** A square choice with its name below. */
export const CardFrame = ({ label, isSelected, disabled, onClick, onHover, children }: CardFrameProps) => (
  <PlainButton
    title={label}
    aria-pressed={isSelected}
    disabled={disabled}
    // Some take away what is chosen already: a double click would end as it began.
    onClick={({ detail }) => detail < 2 && onClick()}
    onPointerEnter={() => onHover?.(true)}
    onPointerLeave={() => onHover?.(false)}
    onFocus={(event) => event.currentTarget.matches(':focus-visible') && onHover?.(true)}
    onBlur={() => onHover?.(false)}
    className="group/card flex min-w-0 flex-col gap-1 text-left *:pointer-events-none disabled:cursor-not-allowed disabled:opacity-50"
  >
    <span
      className={cx(
        'relative flex aspect-[2/1] w-full items-center justify-center overflow-hidden rounded-lg bg-surface-2 transition-transform group-not-disabled/card:group-hover/card:scale-105',
        isSelected ? 'ring-2 ring-accent' : 'group-hover/card:ring-1 group-hover/card:ring-text/30',
      )}
    >
      {children}
      {isSelected && <ChosenMark />}
    </span>
    <span className={cx('truncate text-[11px]', isSelected ? 'text-text' : 'text-muted')}>{label}</span>
  </PlainButton>
)

interface AnimationCardProps {
  preset: CatalogPreset
  isSelected: boolean
  disabled?: boolean
  /** Shows what it does to letters instead of a picture. */
  textMode?: boolean
  onClick: (preset: CatalogPreset) => void
}

/** A ready-made animation, which plays while the pointer rests on it. */
export const AnimationCard = memo(function AnimationCard(props: AnimationCardProps) {
  const { preset, textMode = false, onClick, ...card } = props
  const [isOver, setOver] = useState(false)
  const progress = usePlayback(isOver && !card.disabled, preset)
  const style = isOver ? styleAt(preset, progress) : undefined
  return (
    <CardFrame {...card} label={preset.nameDe} onClick={() => onClick(preset)} onHover={setOver}>
      {textMode ? (
        <span className="font-bold text-[22px] text-text tracking-[0.5px] drop-shadow" style={style}>
          Abc
        </span>
      ) : (
        <img
          src={PREVIEW_PICTURES[previewPictureIndex(preset.id)]}
          alt={preset.nameDe}
          draggable={false}
          className="size-full object-cover"
          style={style}
        />
      )}
    </CardFrame>
  )
})
