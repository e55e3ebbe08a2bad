export { runBackgroundPro } from './driver'
