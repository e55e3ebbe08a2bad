import { CropTool } from './CropTool'
import { FillTool } from './fill/FillTool'
import { GuideLines } from './guides/GuideLines'
import { PinPlaces } from './guides/PinPlaces'
import type { LongToolProps } from './handwork/HandTool'
import { PaintTool } from './handwork/PaintTool'
import { PuppetTool } from './handwork/PuppetTool'
import { LiquifyTool } from './liquify/LiquifyTool'
import { MaskTool } from './masks/MaskTool'
import { PenTool } from './masks/PenTool'
import { ShapeMaskTool } from './masks/ShapeMaskTool'
import { PlaneTool } from './plane/PlaneTool'
import { RotoTool } from './roto/RotoTool'
import { TransformTool } from './TransformTool'
import { TextPathTool } from './textPath/TextPathTool'
import { TrackTool } from './tracking/TrackTool'
import { WriteOnTool } from './writeOn/WriteOnTool'

/** What works on the standing picture; each shows itself when it is in the hand. */
export const ViewerTools = ({ isStill, ...tool }: LongToolProps) => (
  <>
    {isStill && (
      <>
        <TransformTool {...tool} />
        <GuideLines {...tool} />
        <PinPlaces {...tool} />
        <CropTool {...tool} />
        <ShapeMaskTool {...tool} />
        <MaskTool {...tool} />
        <PenTool {...tool} />
        <PuppetTool {...tool} />
        <PaintTool {...tool} />
        <LiquifyTool {...tool} />
        <WriteOnTool {...tool} />
        <TextPathTool {...tool} />
      </>
    )}
    {/* What these have begun goes on while the film plays. */}
    <TrackTool {...tool} isStill={isStill} />
    <FillTool {...tool} isStill={isStill} />
    <RotoTool {...tool} isStill={isStill} />
    <PlaneTool {...tool} isStill={isStill} />
  </>
)
