export { apiBodyText, bytesToText, formatApiError } from './answerText'
export { aiDiagnostics, type ServiceTestResult } from './diagnostics'
export * from './failure'
export { loadIntoProject, loadMedia } from './loadMedia'
