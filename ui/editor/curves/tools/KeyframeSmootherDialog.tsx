/*
 * Lets people choose a tolerance and see its effect on the number of keyframes before they accept
 * it. Each change of the tolerance computes a new list, from which both the counts and the result
 * handed to `onApply` are taken, so what is applied is what was counted.
 */
import { useMemo, useState } from 'react'
import { simplifyAndSmoothKeyframes } from '@/common/keyframes'
import type { Keyframe } from '@/common/project'
import { InlineNumberField, Modal, Slider } from '@/ui/shell/kit'

interface KeyframeSmootherDialogProps {
  keyframes: readonly Keyframe<number>[]
  property: string
  /**
   * Receives the complete new list, not the differences.
   */
  onApply: (keyframes: Keyframe<number>[]) => void
  onCancel: () => void
}

/** Thins out keyframes and evens their values; says beforehand how many go. */
export function KeyframeSmootherDialog(props: KeyframeSmootherDialogProps) {
  const { keyframes, property, onApply, onCancel } = props
  // In percent; the slider and the number field set this same state and so stay in step.
  const [tolerance, setTolerance] = useState(50)
  // Always starts from the keyframes that were passed in, never from an earlier result, so
  // lowering the tolerance brings keyframes back.
  const result = useMemo(() => simplifyAndSmoothKeyframes(keyframes, tolerance, 1), [keyframes, tolerance])
  const counts = [
    ['Original keyframes:', keyframes.length],
    ['After smoothing:', result.length],
    ['Removed:', keyframes.length - result.length],
  ] as const
  return (
    <Modal
      title={`Smoother — ${property}`}
      variant="plain"
      size="sm"
      onClose={onCancel}
      confirmLabel="Apply"
      onConfirm={() => onApply(result)}
    >
      <div className="my-4 flex flex-col gap-3 text-xs">
        <Slider
          label="Tolerance"
          value={tolerance}
          onChange={setTolerance}
          valueSlot={
            <InlineNumberField value={tolerance} unit="%" min={0} max={100} onChange={setTolerance} />
          }
        />
        <dl className="grid grid-cols-[1fr_auto] gap-1">
          {counts.map(([label, count]) => (
            <div key={label} className="contents">
              <dt className="text-muted">{label}</dt>
              <dd className="text-right tabular-nums">{count}</dd>
            </div>
          ))}
        </dl>
      </div>
    </Modal>
  )
}
