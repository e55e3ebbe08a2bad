import type { Crash } from '@/platform/shell'

/** What was known about page and host at the moment the page died. */
export interface LastWords {
  request: string
  requestAt: number
  heartbeat: string | null
  heartbeatAt: number
  cachePhase: string | null
  graphics: { host: string; vendorId?: number; deviceId?: number } | null
  decodesInSoftware: boolean
}

const age = (at: number, now: number) => (at ? `${now - at}ms ago` : '(unknown)')

const describe = (words: LastWords, now: number) => ({
  request: words.request || '(none logged)',
  requestAge: age(words.requestAt, now),
  heartbeat: words.heartbeat ?? '(no heartbeat)',
  heartbeatAge: age(words.heartbeatAt, now),
  phase: words.cachePhase ?? '(none)',
})

/** The six lines of "renderer-crashes.log". */
export function crashRecord({ reason, exitCode }: Crash, words: LastWords, now: number): string {
  const { request, requestAge, heartbeat, heartbeatAge, phase } = describe(words, now)
  const { host = '(unknown)', vendorId, deviceId } = words.graphics ?? {}
  return [
    `[RendererCrash] reason=${reason} exitCode=${exitCode} time=${new Date(now).toISOString()}`,
    `  lastAction=${request} (${requestAge})`,
    `  lastRenderer=${heartbeat} (${heartbeatAge})`,
    `  lastCacheMgrPhase=${phase}`,
    `  host=${host} gpu=${JSON.stringify({ vendorId, deviceId })}`,
    `  hwVideoDecodeDisabled=${words.decodesInSoftware}`,
  ].join('\n')
}

const TRACK_REQUESTS =
  /(asset:import|asset:resolve|cache:getThumbnail|cache:getWaveform|cache:getFilmstrip|project:open|fs:readFile|proxy:)/

/** The line of "videotrack-crashes.log", or null when the page died at other work. */
export function trackCrashLine({ reason, exitCode }: Crash, words: LastWords, now: number): string | null {
  const isTrackWork =
    TRACK_REQUESTS.test(words.request) || /(waveform|filmstrip|compositor):/.test(words.heartbeat ?? '')
  if (!isTrackWork) return null
  const { request, heartbeat, phase } = describe(words, now)
  return [
    new Date(now).toISOString(),
    `reason=${reason}`,
    `exitCode=${exitCode}`,
    `lastAction=${request}`,
    `lastRenderer=${heartbeat}`,
    `lastCacheMgrPhase=${phase}`,
  ].join('\t')
}

/** What the user is told, or null for an end that was no accident. What went on stands in the records. */
export function crashMessage({ reason }: Crash, hasProject: boolean) {
  if (reason === 'normal') return null
  const why = reason.startsWith('oom') ? ', weil der Arbeitsspeicher nicht gereicht hat' : ''
  return {
    message: `Das Fenster hat sich unerwartet beendet${why}.`,
    detail: hasProject
      ? 'Deine Arbeit ist sicher. Das Projekt öffnet sich gleich wieder.'
      : 'Deine Projekte sind sicher.',
  }
}
