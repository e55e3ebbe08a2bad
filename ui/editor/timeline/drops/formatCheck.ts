import { canvasOf, type EditorState, type MediaItem } from '@/common/project'

export type ProjectFormat = NonNullable<ReturnType<typeof differingFormat>>

/** The format of a film's first medium when the project has another one. */
export function differingFormat(before: EditorState, media: MediaItem) {
  const all = [before, ...before.compositions].flatMap(({ tracks }) => tracks)
  const isFirst = all.every((track) => track.clips.length === 0)
  if (!isFirst || media.type === 'audio' || !media.width || !media.height) return null
  const { width, height } = canvasOf(before)
  const fps = before.fps || 30
  const frameRate = media.fps || media.frameRate
  const differs = media.width !== width || media.height !== height || (frameRate && frameRate !== fps)
  return differs ? { width: media.width, height: media.height, frameRate: frameRate || fps } : null
}
