export { apiBodyText, bytesToText, formatApiError } from './answerText'
export { aiDiagnostics, type ServiceTestResult } from './diagnostics'
export {
  explainFailure,
  isCancelled,
  isUnanswered,
  isUnderWay,
  JobFailedError,
  MissingKeyError,
  ServiceError,
} from './failure'
export { loadIntoProject, loadMedia } from './loadMedia'
