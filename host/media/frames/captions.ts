import { extname } from 'node:path'

const CAPTION_CODECS: Record<string, string> = { '.mkv': 'srt', '.webm': 'webvtt' }

/** Captions as a track that players can switch on. */
export const captionArgs = (outputPath: string) => [
  ...['-c:s', CAPTION_CODECS[extname(outputPath).toLowerCase()] ?? 'mov_text'],
  ...['-metadata:s:s:0', 'language=eng'],
]
