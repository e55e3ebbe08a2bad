export { fullReferenceAnalysis, measureReferencePictureBox, runReferenceWork } from './reference'
export { type AnalysisStepResult, analysisStep } from './step'
export { reuseNotice } from './texts'
