import { useEffect, useState } from 'react'
import { toLocalMediaUrl } from '@/common/media'
import { type CatalogueVoice, parseLocalVoiceId, providerOfVoice } from '@/common/voices'
import { ElevenLabsClient, LocalVoiceClient } from '@/making/voices'
import { Button } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

const SAMPLED = ['kokoro', 'chatterbox']

/** Where a voice can be heard; null for one without a sample. */
async function sampleOf({ id = '', ...voice }: CatalogueVoice): Promise<string | null> {
  const provider = providerOfVoice(voice)
  if (provider === 'elevenlabs') return ElevenLabsClient.getVoicePreview(id)
  const path = await LocalVoiceClient.getSample(parseLocalVoiceId(id).voice)
  return path && (toLocalMediaUrl(path) ?? null)
}

/** Lets a voice be heard before it speaks a whole text. */
export function VoicePreview({ voice }: { voice: CatalogueVoice }) {
  const [address, setAddress] = useState<string | null>(null)
  const [isBusy, setBusy] = useState(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another voice has another sample
  useEffect(() => setAddress(null), [voice.id])
  if (!['elevenlabs', ...SAMPLED].includes(providerOfVoice(voice))) return null
  const hear = async () => {
    setBusy(true)
    const found = await sampleOf(voice).catch(() => null)
    setBusy(false)
    if (found) setAddress(found)
    else globalToast.info('Für diese Stimme gibt es keine Probe.')
  }
  return address ? (
    <audio controls autoPlay src={address} className="h-8 w-full" />
  ) : (
    <Button size="xs" variant="ghost" className="self-start" disabled={isBusy} onClick={() => void hear()}>
      {isBusy ? 'Probe entsteht …' : 'Probe hören'}
    </Button>
  )
}
