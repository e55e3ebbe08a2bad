import { memo } from 'react'
import { counted } from '@/common/basics'
import { percentOf } from '@/common/editing/effects'
import type { CutPoint } from '@/common/project'
import { cx, PlainButton } from '@/ui/shell/kit'
import { formatSecondsShort } from '../animation/timing'

interface TransitionCutBarProps {
  cuts?: readonly CutPoint[]
  duration?: number
  selectedCutId?: string
  onSelectCut: (cut: CutPoint) => void
  hasTransition: (cut: CutPoint) => boolean
}

const nameOf = ({ fromTitle, toTitle, time }: CutPoint) =>
  `${fromTitle} → ${toTitle} · ${formatSecondsShort(time)}`

/** The cuts of a track along its length. */
export const TransitionCutBar = memo(function TransitionCutBar(props: TransitionCutBarProps) {
  const { cuts = [], duration = 0, selectedCutId, onSelectCut, hasTransition } = props
  const selected = cuts.find(({ id }) => id === selectedCutId)
  return (
    <div>
      <div className="flex justify-between text-[11px] text-muted">
        <span>0s</span>
        <span>{formatSecondsShort(duration)}</span>
      </div>
      <div className="relative flex h-5 items-center">
        <span className="h-2.5 w-full rounded-full bg-text/10" />
        {cuts.map((cut) => {
          const isSelected = cut.id === selectedCutId
          return (
            <PlainButton
              key={cut.id}
              title={nameOf(cut)}
              aria-label={`Schnitt bei ${formatSecondsShort(cut.time)}`}
              aria-pressed={isSelected}
              onClick={() => onSelectCut(cut)}
              style={{ left: `${percentOf(cut.time, duration > 0 ? duration : 1)}%` }}
              className={cx(
                'absolute h-5 w-[9px] -translate-x-1/2 rounded-sm p-0.5',
                isSelected && 'z-10 ring-2 ring-accent',
              )}
            >
              <span
                className={cx('block size-full rounded-[1px]', hasTransition(cut) ? 'bg-accent' : 'bg-text')}
              />
            </PlainButton>
          )
        })}
      </div>
      <p className="mt-1 truncate text-[11px] text-muted">
        {cuts.length === 0
          ? 'Keine Schnitte'
          : selected
            ? nameOf(selected)
            : counted(cuts.length, 'Schnitt', 'Schnitte')}
      </p>
    </div>
  )
})
