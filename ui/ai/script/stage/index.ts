export * from './continuity'
export * from './flips'
export { addFloorPlans } from './floorPlan'
export {
  anchorName,
  anchorWithPosition,
  facingCamera,
  placeAnchors,
  positionPhrase,
  type StagePosition,
} from './positions'
export { speakerOfShot } from './speaker'
export { advanceStaging } from './staging'
