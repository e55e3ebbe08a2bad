import { type ChatMessage, runIdOfMessage } from '@/making/chat/messages'
import { runRegistry } from '@/making/runs'

/** Its run was lost with an earlier session. */
export const isInterruptedByRestart = (message: ChatMessage): boolean =>
  Boolean(message.restored) && !runRegistry.hasJob(runIdOfMessage(message))

/** What a run's step is called for people; the first match counts. */
const LABELS: readonly [RegExp, (found: RegExpExecArray) => string][] = [
  [/TRANSCODE|VIDEOS VORBEREITEN/i, () => 'Video vorbereitet'],
  [/ANALYSE.*REFERENZ.*ÜBERBLICK/is, () => 'Stilvorlage überflogen'],
  [/ANALYSE.*REFERENZ.*\bGENAU/is, () => 'Stilvorlage genau angesehen'],
  [/ANALYSE.*REFERENZ/is, () => 'Stilvorlage analysiert'],
  [/ANALYSE.*ZIEL\s*(\d*)/is, ([, number]) => `Dein Video${number && ` ${number}`} analysiert`],
  [/PROMPT ERWEITERN/i, () => 'Idee präzisiert'],
  [/SCHNITTPLAN|REGISSEUR/i, () => 'Schnitt geplant'],
  [/RENDER/i, () => 'Video erstellt'],
]

export function stepDisplayLabel(label = ''): string {
  for (const [pattern, name] of LABELS) {
    const found = pattern.exec(label)
    if (found) return name(found)
  }
  return label.replace(/^SCHRITT\s+\d+\s*[—-]\s*/i, '').replaceAll('_', ' ')
}

export function formatWallClock(seconds = 0): string {
  const minutes = Math.round(seconds / 60)
  if (minutes < 1) return 'unter 1 Min.'
  return minutes < 90 ? `ca. ${minutes} Min.` : `ca. ${(minutes / 60).toFixed(1)} Std.`
}
