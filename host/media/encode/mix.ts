import type { ClipAudio, SpeedSettings } from '@/common/project'
import { buildAudioFilters, buildSpeedFilters } from '../filters'
import { answer } from '../run/answer'
import { runJob } from '../run/job'
import { writeWhole } from '../run/makeFile'
import { stereoSound, streamsOf } from '../sound/channels'
import { type OnProgress, reporting } from './convert'

/** A clip of an audio track. Without in point and length its file plays whole. */
interface MixedClip {
  path: string
  /** Timeline seconds. */
  start?: number
  duration?: number
  /** Source seconds. */
  inPoint?: number
  audio?: ClipAudio
  speed?: SpeedSettings
}

/** Adds sounds of any level without one pushing the others down; only what would clip is held back. */
export const mixFilter = (inputs: number) =>
  `amix=inputs=${inputs}:duration=longest:dropout_transition=0:normalize=0,alimiter=level=0:latency=1`

/** Lays audio clips under a finished film. The picture is copied. */
export function mixAudioIntoVideo(
  videoPath: string,
  audioClips: MixedClip[],
  outputPath: string,
  { audioCodec = 'aac', audioBitrate = '192k' }: { audioCodec?: string; audioBitrate?: string } = {},
  onProgress?: OnProgress | null,
) {
  if (audioClips.length === 0) return Promise.resolve({ success: true as const, outputPath: videoPath })
  const clips = audioClips.filter((clip) => !clip.audio?.muted)
  return answer('Audio mix', async () => {
    const film = await streamsOf(videoPath)
    const sources = await Promise.all(clips.map((clip) => streamsOf(clip.path)))
    const parts = film.sound ? [`[0:a]${stereoSound(film.sound.channels).join(',')}[film]`] : []
    const labels = film.sound ? ['[film]'] : []
    const inputs: string[] = []
    for (const [i, { path, start = 0, duration = 0, inPoint = 0, audio, speed }] of clips.entries()) {
      inputs.push(...(inPoint > 0 ? ['-ss', inPoint.toFixed(3)] : []), '-i', path)
      if (!sources[i]!.sound) continue
      const filters = [
        ...buildSpeedFilters(speed).audioFilters,
        ...(duration > 0 ? [`atrim=end=${duration.toFixed(3)}`] : []),
        ...buildAudioFilters(audio, duration),
      ]
      const chain = stereoSound(sources[i]!.sound.channels, filters)
      const delay = Math.round(start * 1000)
      if (delay > 0) chain.push(`adelay=${delay}:all=1`)
      parts.push(`[${i + 1}:a]${chain.join(',')}[a${i}]`)
      labels.push(`[a${i}]`)
    }
    if (labels.length > 0) parts.push(`${labels.join('')}${mixFilter(labels.length)}[aout]`)
    const sound =
      labels.length > 0 ? ['-filter_complex', parts.join(';'), '-map', '[aout]', '-c:a', audioCodec] : ['-an']

    await writeWhole(outputPath, (partial) =>
      runJob(
        [
          ...['-i', videoPath, ...inputs, '-map', '0:v', '-c:v', 'copy', ...sound],
          ...['-b:a', audioBitrate, '-y', partial],
        ],
        { durationS: film.duration, onProgress: reporting(onProgress) },
      ),
    )
    console.log('[FFmpeg] Audio mix complete:', outputPath)
    return { outputPath }
  })
}
