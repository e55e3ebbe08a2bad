/*
 * Offers the voice server's client as handlers. Failed voice lists and takes are turned into
 * values with a code and status, so the caller can tell the cases apart without catching anything.
 */
import { messageOf } from '@/host/ground'
import { handle } from '@/host/handlers'
import { ensureRunning, health, type StudioError, speak, unload, voices } from './client'

/**
 * Errors that carry no code of their own count as EUNREACHABLE, with a null status.
 */
const failure = (error: unknown) => {
  const { code = 'EUNREACHABLE', status = null } = error as StudioError
  return { ok: false as const, error: messageOf(error), code, status }
}

export function registerVoiceStudioHandlers() {
  handle('voiceStudio:health', (_, options) => (options?.start ? ensureRunning() : health()))
  handle('voiceStudio:voices', () =>
    voices().then(
      (list) => ({ ok: true as const, voices: list }),
      (error) => ({ ...failure(error), voices: [] }),
    ),
  )
  handle('voiceStudio:speak', (_, line) =>
    speak(line ?? {}).then((take) => ({ ok: true as const, ...take }), failure),
  )
  handle('voiceStudio:unload', unload)
}

export { stopVoiceStudio } from './client'
