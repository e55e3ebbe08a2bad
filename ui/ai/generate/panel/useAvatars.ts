import { loadCloud } from '@/making/generation'
import { initKeyStatus, keyStatus } from '@/making/world/proxy'
import { explainFailure } from '@/making/world/services'
import { useLoaded } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import type { ModelOption } from '../tools'

interface Avatars {
  figures: readonly ModelOption[]
  voices: readonly ModelOption[]
  /** Why there are none. */
  reason: string | null
}

const NONE: Avatars = { figures: [], voices: [], reason: null }

async function ofAccount(): Promise<Avatars> {
  await initKeyStatus().catch(() => {})
  try {
    const { heygen } = await loadCloud()
    const [figures, voices] = await Promise.all([heygen.getAvatars(), heygen.getVoices()])
    return { figures, voices, reason: null }
  } catch (error) {
    return { ...NONE, reason: explainFailure(error) }
  }
}

/** Who can speak in a video, and with which voices, by the user's account. */
export function useAvatars(isWanted: boolean): Avatars {
  const load = async () => (isWanted ? ofAccount() : NONE)
  return useLoaded(load, isWanted, useStoreSelector(keyStatus)) ?? NONE
}
