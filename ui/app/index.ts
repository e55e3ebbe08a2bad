export { ErrorBoundary } from './ErrorBoundary'
export { startApplication, startPage } from './start'
export { lendPage } from './world'
