export { runBackgroundPro } from './driver/run'
