export { buildProEditForm } from './editForm'
export { runProPipeline } from './editRun'
export {
  DUZ_INSTRUCTION_MAX_CHARS,
  duzProjectNameFromPrompt,
  lowerPlanFromGateway,
  type PlanText,
  pickUntruncatedInstruction,
  planTextFromGateway,
} from './planText'
export {
  buildReferenceStyleForm,
  postReferenceStyle,
  type ReferenceStyle,
  type ReferenceStyleOptions,
} from './referenceStyle'
export { askResultCheck } from './resultCheck'
export {
  downloadProVideo,
  type FoundRun,
  fetchRunPart,
  fetchRunVideo,
  findLatestProRun,
  matchRunByPlan,
  proRunExists,
} from './runStore'
export { gatewayBase } from './settings'
export * from './sideCalls'
export type * from './types'
