import { type SampledVoice, voiceSample } from '@/making/voices'
import { explainFailure } from '@/making/world/services'
import { playAlone } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

let playing: HTMLAudioElement | null = null

const release = (address: string) => address.startsWith('blob:') && URL.revokeObjectURL(address)

/** Only one voice is heard at a time. */
export function stopVoiceSample(): void {
  playing?.pause()
  if (playing) release(playing.src)
  playing = null
}

const player = { pause: stopVoiceSample }

/** False when the voice can't be heard. */
export async function playVoiceSample(voice: SampledVoice, { language = 'de' } = {}): Promise<boolean> {
  stopVoiceSample()
  // Another one may be asked for while this one is on its way.
  const mine = new Audio()
  playing = mine
  try {
    const address = await voiceSample(voice, language)
    if (!address) {
      if (playing === mine) globalToast.info('Für diese Stimme gibt es keine Probe.')
      return false
    }
    if (playing !== mine) {
      release(address)
      return false
    }
    mine.src = address
    playAlone(player)
    await mine.play()
    return true
  } catch (error) {
    // Stopped meanwhile, it is told as a failure too.
    if (playing === mine) globalToast.error(`Die Probe konnte nicht geladen werden: ${explainFailure(error)}`)
    return false
  }
}
