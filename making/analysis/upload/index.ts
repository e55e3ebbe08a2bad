export { analyseForUpload, UPLOAD_PRESET, type UploadOptions } from './analyse'
export { MAX_ANALYSIS_BYTES, recordRejectionReason } from './check'
export {
  ANALYSIS_ENGINE_KEY,
  analysisSourceFieldFor,
  DEFAULT_ENGINE,
  ENGINES,
  engineDeclarationWarning,
  readAnalysisEngine,
} from './engine'
export { clipDurationOf, fileKey, fileOnDisk } from './file'
export { keptRecordFor, keptRecordsFor } from './kept'
export { FACE_EVERY_S, withWholeFileFaces } from './orders'
export { analysePairForUpload, analyseSetForUpload, analyseSetSelective, type SetOrders } from './sets'
export type { AnalysedSet, AnalysisOrder, SetProgress, UploadAnalysis, UploadFile } from './types'
