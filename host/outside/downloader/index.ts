export { factsOf, type Page, readPage } from './facts'
export { type RunSteps, runDownloader, type SetupPhase } from './run'
