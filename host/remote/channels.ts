import type { Requests } from '@/host/bridge'

/** Heavy work: a copy that works against a PC has it done there. */
export const HOST_CHANNELS = [
  'comfy:status',
  'comfy:start',
  'comfy:stop',
  'comfy:restart',
  'comfy:ensure-attention',
  'comfy:getLog',
  'gpu-fit:check',
  'gpu-fit:tenants',
  'gpu-fit:busy',
  'gpu-fit:utilMean',
  'app:memory',
  'voices:probe',
  'voices:install',
  'voices:cancelInstall',
  'voices:speak',
  'voices:sample',
  'voices:cleanRef',
  'voices:pureRef',
  'voices:mouthActivity',
  'voices:unload',
  'lipsync:probe',
  'lipsync:install',
  'lipsync:sync',
  'lipsync:unload',
  'vdm2:warm',
  'vdm2:status',
  'vdm2:ensure-runtime',
  'vdm2:analyze',
  'vdm2:cancel',
  'vdm2:face-boxes',
  'vdm2:get-log',
  'vdm2:release',
  'vdm2:purge-runtime',
] as const satisfies (keyof Requests)[]

export type HostChannel = (typeof HOST_CHANNELS)[number]

/** Their answers, and the notice of their end, name files that were made for whoever asks. */
export const FILE_CHANNELS: ReadonlySet<string> = new Set([
  'voices:speak',
  'voices:sample',
  'voices:cleanRef',
  'voices:pureRef',
  'lipsync:sync',
  'vdm2:analyze',
  'vdm2:done',
])

const failed = (error: string) => ({
  ok: false,
  ready: false,
  error,
  reason: error,
  code: 'ENOPC',
  models: {},
})
const stopped = (error: string) => ({ running: false, starting: false, installed: false, error, models: {} })

/** What these answer while the PC is away; the others fail with the reason. */
const WHILE_AWAY: Readonly<Partial<Record<HostChannel, (error: string) => unknown>>> = {
  'gpu-fit:check': () => false,
  'gpu-fit:tenants': () => [],
  'gpu-fit:busy': () => [],
  'gpu-fit:utilMean': () => null,
  'comfy:status': stopped,
  'comfy:start': stopped,
  'comfy:restart': stopped,
  'voices:cancelInstall': () => false,
}

export const answerWhileAway = (message: HostChannel): ((error: string) => unknown) | undefined =>
  WHILE_AWAY[message] ?? (/^(voices|lipsync):/.test(message) ? failed : undefined)
