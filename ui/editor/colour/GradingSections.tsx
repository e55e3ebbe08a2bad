import { AutoExposureSection } from './exposure/AutoExposureSection'
import { ColorMatchSection } from './match/ColorMatchSection'
import { AdjustSections } from './sections/AdjustSections'
import { CurvesSection } from './sections/CurvesSection'
import { HslSecondarySection } from './sections/HslSecondarySection'
import { HslSection } from './sections/HslSection'
import { HueCurvesSection } from './sections/HueCurvesSection'
import { LinearLightSection } from './sections/LinearLightSection'
import { LooksSection } from './sections/LooksSection'
import { LutSection } from './sections/LutSection'
import { WheelsSection } from './sections/WheelsSection'
import { useGrading } from './useGrading'

/** Clips whose own picture is graded; all others take what a filter over them can do. */
const PICTURES = new Set(['video', 'image'])

export function GradingSections() {
  const grading = useGrading()
  if (!grading) return null
  const isPicture = PICTURES.has(grading.clip.type)
  return (
    <div key={grading.clip.id}>
      <AdjustSections
        grading={grading}
        groups={isPicture ? ['color', 'light', 'effects'] : ['color', 'light']}
      />
      {grading.clip.type === 'video' && <AutoExposureSection grading={grading} />}
      {isPicture && <HslSection grading={grading} />}
      <CurvesSection grading={grading} />
      <LutSection grading={grading} takesFiles={isPicture} />
      <LooksSection grading={grading} />
      {isPicture && (
        <>
          <WheelsSection grading={grading} />
          <HueCurvesSection grading={grading} />
          <HslSecondarySection grading={grading} />
        </>
      )}
      <ColorMatchSection grading={grading} />
      <LinearLightSection />
    </div>
  )
}
