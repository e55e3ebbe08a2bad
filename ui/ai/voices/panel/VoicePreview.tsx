import { useState } from 'react'
import { type CatalogueVoice, parseLocalVoiceId, providerOfVoice } from '@/common/voices'
import { voiceSample } from '@/making/voices'
import { explainFailure } from '@/making/world/services'
import { SmallButton } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

const SAMPLED = ['kokoro', 'chatterbox']

/** Lets a voice be heard before it speaks a whole text. */
export function VoicePreview({ voice }: { voice: CatalogueVoice }) {
  const [address, setAddress] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  if (!['elevenlabs', ...SAMPLED].includes(providerOfVoice(voice))) return null
  const hear = async () => {
    setBusy(true)
    const { id: voiceId = '' } = voice
    const sampled = { provider: providerOfVoice(voice), voice: parseLocalVoiceId(voiceId).voice, voiceId }
    try {
      const found = await voiceSample(sampled)
      if (found) setAddress(found)
      else globalToast.info('Für diese Stimme gibt es keine Probe.')
    } catch (error) {
      globalToast.error(`Die Probe konnte nicht geladen werden: ${explainFailure(error)}`)
    } finally {
      setBusy(false)
    }
  }
  return address ? (
    <audio controls autoPlay src={address} className="h-8 w-full" />
  ) : (
    <SmallButton variant="ghost" className="self-start" disabled={isBusy} onClick={() => void hear()}>
      {isBusy ? 'Probe entsteht…' : 'Probe hören'}
    </SmallButton>
  )
}
