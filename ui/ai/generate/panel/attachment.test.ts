import { expect, it, vi } from 'vitest'
import type { SoundSpan } from '@/common/timeline'
import { mediaItemToAttachment } from './attachment'

it('of a long recording, somebody in a film speaks the chosen answer alone', async () => {
  vi.stubGlobal('desktopApi', {
    ffmpeg: { measureLoudness: async () => ({ success: true }) },
    ffmpegEncodeAPI: {
      extractTimelineAudio: async ([part]: SoundSpan[]) => ({
        success: true,
        path: `/${part?.sourceIn}-${part?.duration}.wav`,
      }),
    },
    fs: { deleteTemp: async () => {}, stat: async () => ({ success: true, size: 9 }) },
  })
  vi.stubGlobal('fetch', async (address: string) => new Response(decodeURIComponent(address)))
  const recording = {
    id: 'm',
    name: 'Interview',
    type: 'audio',
    path: '/interview.wav',
    duration: 3600,
  } as const
  const part = { isSubclip: true, subclipIn: 600, subclipOut: 606 }
  const { file, seconds } = await mediaItemToAttachment({ ...recording, ...part })
  expect(await (file as File).text()).toContain('/600-6.wav')
  expect(seconds).toBe(6)
})
