import { useEffect, useState } from 'react'
import { loadCloud } from '@/making/generation'
import { hasKey, initKeyStatus, onKeyStatus } from '@/making/world/proxy'
import { explainFailure } from '@/making/world/services'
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
  const [avatars, setAvatars] = useState(NONE)
  useEffect(() => {
    if (!isWanted) return
    let isShown = true
    const look = () => ofAccount().then((found) => isShown && setAvatars(found))
    void look()
    let hadKey = hasKey('heygen')
    const endKeys = onKeyStatus(() => {
      if (hadKey === hasKey('heygen')) return
      hadKey = !hadKey
      void look()
    })
    return () => {
      isShown = false
      endKeys()
    }
  }, [isWanted])
  return avatars
}
