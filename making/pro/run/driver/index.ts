export { runBackgroundPro } from './run'
