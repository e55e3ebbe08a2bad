export { apiBodyText, bytesToText, formatApiError } from './answerText'
export { aiDiagnostics, type ServiceTestResult } from './diagnostics'
export {
  explainFailure,
  failureInWords,
  isCancelled,
  isUnanswered,
  isUnderWay,
  JobFailedError,
  MissingKeyError,
  ServiceError,
} from './failure'
export { loadIntoProject, loadMedia } from './loadMedia'
