export { ErrorBoundary } from './ErrorBoundary'
export { startApplication, startPage } from './start'
