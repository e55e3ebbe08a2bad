import { useEffect, useState } from 'react'
import type { CatalogueVoice } from '@/common/voices'
import { lipsEngine, reloadAutoBrief } from '@/making/auto'
import { withLocalAvailability } from '@/making/generation'
import { ElevenLabsClient, LocalVoiceClient, type LocalVoiceProbe, VoiceStudioClient } from '@/making/voices'
import { hasKey, initKeyStatus, keyStatus } from '@/making/world/proxy'
import { followLocalServer } from '@/ui/ai/backends'
import { useLoaded } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'

const canRun = withLocalAvailability(hasKey)

/** What a film can be made with, as of now. Null until it is known. */
export function useEngines(): typeof canRun | null {
  const [state, setState] = useState({ isKnown: false })
  useStoreSelector(keyStatus)
  useEffect(() => {
    const look = () => {
      reloadAutoBrief()
      setState({ isKnown: true })
    }
    return followLocalServer(() => void initKeyStatus().then(look, look))
  }, [])
  return state.isKnown ? canRun : null
}

const NO_VOICES: readonly CatalogueVoice[] = []

async function localVoices(): Promise<LocalVoiceProbe> {
  const [probe, studio] = await Promise.all([LocalVoiceClient.probe(), VoiceStudioClient.health()])
  const voicestudio = { ready: studio.ok, installable: false }
  return { ...probe, models: { ...probe.models, voicestudio } }
}

/** The voices of the account and of this computer, each as soon as it is known. */
export function useVoices(hasAccount: boolean) {
  const probe = useLoaded(localVoices) ?? null
  const ownVoices = async () => (hasAccount ? ElevenLabsClient.getVoices().catch(() => []) : [])
  const own = useLoaded(ownVoices, hasAccount, useStoreSelector(keyStatus)) ?? NO_VOICES
  return { own, probe }
}

/** Asked once: the engine behind it takes seconds to start. */
let lips: Promise<boolean> | undefined
const hasLips = async () => {
  const state = await lipsEngine()?.probe()
  return Boolean(state?.ready || state?.installable)
}

/** Whether mouths that a film needs to follow recordings can't do so here. */
export const useLacksLips = (isNeeded: boolean): boolean =>
  useLoaded(async () => isNeeded && !(await (lips ??= hasLips())), isNeeded) ?? false
