/*
 * Answers requests to join narration with the paths, the WAV's size and the film's bytes. Failures
 * come back as a value with ok false, while an unreadable film only gives null bytes.
 */
import { readFile, stat } from 'node:fs/promises'
import { messageOf } from '@/host/ground'
import { handle } from '@/host/handlers'
import { joinNarration } from './join'

export function registerNarrationJoinHandlers() {
  handle('narration:join', async (_, request) => {
    try {
      const joined = await joinNarration(request)
      const { size: wavSize } = await stat(joined.wavPath)
      const mp4Bytes = joined.mp4Path ? await readFile(joined.mp4Path).catch(() => null) : null
      return { ok: true as const, ...joined, wavSize, mp4Bytes }
    } catch (error) {
      return { ok: false as const, error: messageOf(error) }
    }
  })
}
