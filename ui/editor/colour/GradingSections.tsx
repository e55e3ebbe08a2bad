import { Fragment } from 'react'
import { clipIs } from '@/common/project'
import { AutoExposureSection } from './exposure/AutoExposureSection'
import { ColorMatchSection } from './match/ColorMatchSection'
import { AdjustSections } from './sections/AdjustSections'
import { CurvesSection } from './sections/CurvesSection'
import { HslSecondarySection } from './sections/HslSecondarySection'
import { HslSection } from './sections/HslSection'
import { HueCurvesSection } from './sections/HueCurvesSection'
import { LooksSection } from './sections/LooksSection'
import { LutSection } from './sections/LutSection'
import { WheelsSection } from './sections/WheelsSection'
import { useGrading } from './useGrading'

export function GradingSections() {
  const grading = useGrading()
  if (!grading) return null
  return (
    <Fragment key={grading.clip.id}>
      <AdjustSections grading={grading} />
      {grading.clip.type === 'video' && <AutoExposureSection grading={grading} />}
      <HslSection grading={grading} />
      <CurvesSection grading={grading} />
      <LutSection grading={grading} />
      <LooksSection grading={grading} />
      <WheelsSection grading={grading} />
      <HueCurvesSection grading={grading} />
      <HslSecondarySection grading={grading} />
      {/* Texts and shapes have the colours that one gives them. */}
      {!clipIs(grading.clip, 'layer') && <ColorMatchSection grading={grading} />}
    </Fragment>
  )
}
