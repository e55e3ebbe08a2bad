export { ErrorBoundary } from './ErrorBoundary'
export { keepWriting } from './keepWriting'
export { startApplication, startPage } from './start'
export { lendPage } from './world'
