/*
 * Passes the parameters of the hue curves effect to their editor and writes back one kind of curve
 * per change. Resetting removes the whole effect, so no neutral one stays on the clip.
 */
import { type HueCurves, hueCurvesNeutral } from '@/common/effects'
import { FixedSection } from '@/ui/editor/kit'
import { HueCurveEditor } from '../curves/HueCurveEditor'
import type { GradingProps } from '../useGrading'

const EFFECT = 'hueCurves'

export function HueCurvesSection({ grading }: GradingProps) {
  const curves = grading.paramsOf(EFFECT) as HueCurves
  return (
    <FixedSection
      title="Farbton-Kurven"
      icon="show_chart"
      hasChanges={!hueCurvesNeutral(curves)}
      onReset={() => grading.removeEffect(EFFECT)}
    >
      <HueCurveEditor
        curves={curves}
        onChange={(kind, values) => grading.setEffectParams(EFFECT, { [kind]: values })}
      />
    </FixedSection>
  )
}
