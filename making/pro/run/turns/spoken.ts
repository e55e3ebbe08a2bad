import { desktop } from '@/host/bridge'
import { proRunExists } from '@/making/pro/gateway'
import { isThere } from '../checkpoint/store'
import type { ProCheckpoint, SpokenText } from '../checkpoint/types'

/** The film that goes with a voice, made anew from the voice where it has gone. */
async function blackFilm({ mp4File, wav }: SpokenText): Promise<SpokenText['mp4File'] | null> {
  if (await isThere(mp4File.path)) return mp4File
  const joined = await desktop().narration.join({
    lines: [{ id: 'all', path: wav.path, pauseAfterS: 0 }],
    leadInS: 0,
    mp4Name: mp4File.name,
  })
  if (!joined.ok || !joined.mp4Path) return null
  return { ...mp4File, path: joined.mp4Path, size: joined.mp4Bytes?.length ?? mp4File.size }
}

/** What an earlier run of the same request was given to say or has said, while the gateway still knows what for. */
export async function narrationBefore(
  known: ProCheckpoint['narration'],
): Promise<ProCheckpoint['narration'] | null> {
  const requestId = known?.script.request_id
  if (!known || typeof requestId !== 'string' || (await proRunExists(requestId)) === false) return null
  const { script, spoken } = known
  if (!spoken || !(await isThere(spoken.wav.path))) return { script }
  const mp4File = await blackFilm(spoken).catch(() => null)
  return mp4File ? { script, spoken: { ...spoken, mp4File } } : { script }
}
