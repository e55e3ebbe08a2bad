export { factsOf, type Page, readPage } from './facts'
export { runDownloader } from './run'
