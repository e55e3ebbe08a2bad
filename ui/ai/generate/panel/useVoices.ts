import { useEffect, useState } from 'react'
import { ElevenLabsClient, VoiceStudioClient } from '@/making/voices'
import { hasKey, initKeyStatus } from '@/making/world/proxy'
import type { VoiceOption } from '../types'

/** The account's own voices. */
async function accountVoices(): Promise<VoiceOption[]> {
  if (!ElevenLabsClient.isAvailable()) return []
  const voices = await ElevenLabsClient.getVoices().catch(() => [])
  return voices.map(({ id, name, gender, accent }) => ({
    id,
    provider: 'elevenlabs',
    name: gender && gender !== 'unknown' ? `${name} (${gender})` : name,
    ...(accent && { desc: accent }),
  }))
}

/** The voices that can speak now: those whose key is there, or whose program runs. Null until that is known. */
export function useVoices(known: readonly VoiceOption[] | null): readonly VoiceOption[] | null {
  const [voices, setVoices] = useState<readonly VoiceOption[] | null>(null)
  useEffect(() => {
    if (!known) return
    let isShown = true
    const look = async () => {
      await initKeyStatus().catch(() => {})
      const [studio, own] = await Promise.all([VoiceStudioClient.health(), accountVoices()])
      const isReady = ({ provider }: VoiceOption) =>
        provider === 'voicestudio' ? studio.ok : hasKey(provider)
      if (isShown) setVoices([...known.filter(isReady), ...own])
    }
    void look()
    // A program may have been started, or a key entered.
    addEventListener('focus', look)
    return () => {
      isShown = false
      removeEventListener('focus', look)
    }
  }, [known])
  return voices
}
