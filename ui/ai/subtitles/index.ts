export { generateSubtitles } from './generateSubtitles'
