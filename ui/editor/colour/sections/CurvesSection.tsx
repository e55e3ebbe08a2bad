/*
 * Connects the curve editor with the curves in the clip's settings. Points are read by channel id,
 * and an edit replaces the points of one channel while the others are carried over. Resetting
 * stores an empty object.
 */
import type { Point } from '@/common/project'
import { FixedSection } from '@/ui/editor/kit'
import { type CurveChannel, RgbCurvesEditor } from '../curves/RgbCurvesEditor'
import { isIdentityCurve } from '../curves/toneCurve'
import type { GradingProps } from '../useGrading'

/**
 * The ids are the keys under which points are stored, so renaming one would cut off curves already
 * saved.
 */
const CURVE_CHANNELS: readonly CurveChannel[] = [
  { id: 'rgb', name: 'RGB', color: '#ffffff' },
  { id: 'rot', name: 'Rot', color: '#ef4444' },
  { id: 'gruen', name: 'Grün', color: '#22c55e' },
  { id: 'blau', name: 'Blau', color: '#3b82f6' },
]

export function CurvesSection({ grading }: GradingProps) {
  // A channel may be missing or have no points; both count as unchanged.
  const curves = grading.settings.curves as Record<string, { points?: Point[] }> | undefined
  return (
    <FixedSection
      title="Farbkurven"
      icon="adjustment"
      hasChanges={Object.values(curves ?? {}).some(({ points }) => points && !isIdentityCurve(points))}
      onReset={() => grading.change('curves', () => ({ curves: {} }))}
    >
      <RgbCurvesEditor
        channels={CURVE_CHANNELS}
        getPoints={(channel) => curves?.[channel]?.points}
        onCurveChange={(channel, points) =>
          grading.change(`curves|${channel}`, (settings) => ({
            curves: { ...settings.curves, [channel]: { points } },
          }))
        }
      />
    </FixedSection>
  )
}
