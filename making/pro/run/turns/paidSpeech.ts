import { isLocalProvider } from '@/common/voices'
import { desktop } from '@/host/bridge'
import type { TtsService } from '@/making/voices'
import { checkpointHash } from '../checkpoint/key'

/** Lines that a service has spoken for money are not paid for again while their run is taken up anew. */
export function withKeptSpeech(tts: TtsService): TtsService {
  const { fs, system } = desktop()
  return {
    ...tts,
    async speak(text, options = {}) {
      const { provider = tts.provider, voiceId, speed, languageCode } = options
      if (isLocalProvider(provider)) return tts.speak(text, options)
      // They lie beside the copies of videos for the gateway, and go with them after a week.
      const name = checkpointHash(JSON.stringify([text, provider, voiceId, speed, languageCode]))
      const path = `${await system.getPath('userData')}/upload-copies/speech-${name}`
      const kept = await fs.readFile(path).catch(() => null)
      if (kept?.success && kept.data.length > 0) return new Blob([new Uint8Array(kept.data)])
      const speech = await tts.speak(text, options)
      const written = await fs.writeFile(path, await speech.arrayBuffer()).catch(() => null)
      if (!written?.success) console.warn('[ProPipeline] a paid line could not be kept:', written?.error)
      return speech
    },
  }
}
