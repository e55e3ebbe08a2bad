import type { SocialProgress, SocialState } from '@/host/bridge'

export const RESTART =
  'Das Posten ist neu in der App. Bitte die App einmal schließen und wieder öffnen, dann steht es hier bereit.'

const VISIBILITY_LABELS: Readonly<Record<string, string>> = {
  public: 'Öffentlich',
  unlisted: 'Nicht gelistet',
  friends: 'Freunde',
  private: 'Privat',
}

export const visibilityLabel = (visibility: string) => VISIBILITY_LABELS[visibility] ?? visibility

/** What a platform takes of what was chosen. Nothing is public by one click too early. */
export function fittingVisibility(choices: readonly string[], chosen: string | null): string {
  if (chosen && choices.includes(chosen)) return chosen
  return choices.includes('private') ? 'private' : (choices[0] ?? 'public')
}

/** What has to happen before anything can be posted there. */
export function publishBlocker(state: SocialState | null | undefined): 'keys' | 'connect' | null {
  if (!state?.hasCredentials) return 'keys'
  return state.connected ? null : 'connect'
}

type Progress = Pick<SocialProgress, 'sent' | 'total' | 'phase'>

export function uploadProgressText(progress: Progress | null | undefined): string {
  if (!progress) return ''
  if (progress.phase) return progress.phase
  if (progress.total <= 0) return 'Wird hochgeladen…'
  return `Wird hochgeladen: ${Math.min(100, Math.round((100 * progress.sent) / progress.total))} %`
}
