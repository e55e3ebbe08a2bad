export { generateSubtitles, type SubtitleOptions } from './generateSubtitles'
export { hasSubtitleSource } from './spokenSound'
