export { generateSubtitles } from './generateSubtitles'
export { hasSubtitleSource } from './spokenSound'
