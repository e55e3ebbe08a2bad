import type { ActionPayload } from '@/common/editing'
import { filePathOf } from '@/common/media/address'
import type { MediaItem, TimelineClip } from '@/common/project'
import { playedPiece } from '@/common/speed'
import { desktop } from '@/host/bridge'

/** Makes the copy that a clip plays to run backwards; answers how the clip is told of it. */
export async function reversedCopy(
  clip: TimelineClip,
  { path, url, type, hasAudio }: MediaItem,
  folder: string,
  jobId = `reverse-${clip.id}-${Date.now()}`,
): Promise<ActionPayload<'UPDATE_CLIP_REVERSED'>> {
  const { in: inSec, out: outSec } = playedPiece(clip)
  const options = { inSec, outSec, hasVideo: type === 'video', hasAudio: hasAudio !== false }
  const source = filePathOf(path ?? url)
  if (!source) throw new Error('die Datei liegt nicht auf diesem Computer')
  const { outputPath } = await desktop().reverseClip.process(jobId, source, options, folder)
  return {
    clipId: clip.id,
    isReversed: true,
    reversedMediaPath: outputPath,
    reversedSourceIn: inSec,
    reversedSourceOut: outSec,
  }
}
