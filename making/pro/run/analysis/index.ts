export { measureReferencePictureBox } from './pictureBox'
export { fullReferenceAnalysis, runReferenceWork } from './reference'
export { type AnalysisStepResult, analysisStep } from './step'
export { reuseNotice } from './texts'
