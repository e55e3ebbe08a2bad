import { useEffect, useState } from 'react'
import { localVoiceCatalog, openaiVoices } from '@/common/voices'
import { ElevenLabsClient, LocalVoiceClient, VoiceStudioClient } from '@/making/voices'
import { hasKey, initKeyStatus, keyStatus } from '@/making/world/proxy'
import { useReturns } from '@/ui/shell/kit'
import { takeUnlessOver, useStoreSelector } from '@/ui/shell/store'
import { LANGUAGES } from '../tools'
import type { VoiceOption } from '../types'

async function accountVoices(): Promise<VoiceOption[]> {
  const voices = await ElevenLabsClient.getVoices().catch(() => [])
  return voices.map(({ id, name, gender, accent }) => ({
    id,
    provider: 'elevenlabs',
    name: gender && gender !== 'unknown' ? `${name} (${gender})` : name,
    ...(accent && { desc: accent }),
  }))
}

/** The free voices that are set up on this computer, those first that speak German. */
async function voicesHere(): Promise<VoiceOption[]> {
  const voices = localVoiceCatalog(await LocalVoiceClient.probe()).map(({ languages, ...voice }) => {
    const language = languages.includes('de') ? 'de' : 'en'
    return { ...voice, language, desc: LANGUAGES[language] }
  })
  return ['de', 'en'].flatMap((language) => voices.filter((voice) => voice.language === language))
}

/** The voices that can speak now: those whose key is there, or whose program runs. Null until that is known. */
export function useVoices(known: readonly VoiceOption[] | null): readonly VoiceOption[] | null {
  const [voices, setVoices] = useState<readonly VoiceOption[] | null>(null)
  const keys = useStoreSelector(keyStatus)
  const returns = useReturns()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another key may have other voices
  useEffect(() => {
    if (!known) return
    const look = async () => {
      await initKeyStatus().catch(() => {})
      const [studio, here, own] = await Promise.all([
        VoiceStudioClient.health(),
        voicesHere(),
        ElevenLabsClient.isAvailable() ? accountVoices() : [],
      ])
      const isReady = ({ provider }: VoiceOption) =>
        provider === 'voicestudio' ? studio.ok : openaiVoices(hasKey).length > 0
      return [...known.filter(isReady), ...own, ...here]
    }
    return takeUnlessOver(look(), setVoices)
  }, [known, keys, returns])
  return voices
}
