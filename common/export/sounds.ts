/** The sounds that people may choose, with the files that take them. */
export const SOUND_CONTAINERS: Readonly<Record<string, readonly string[]>> = {
  aac: ['.mp4', '.mov'],
  opus: ['.webm', '.mp4'],
  mp3: ['.mp4', '.mov'],
  pcm: ['.mov', '.mxf'],
}
