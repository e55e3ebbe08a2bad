/*
 * Answers questions about the application, its folders and the machine's memory. The memory
 * figures are gathered anew at each request, while the version is fixed when the module loads.
 */
import { totalmem } from 'node:os'
import type { SystemMemory } from '@/host/bridge'
import { comfyMemoryMb } from '@/host/engines/comfy'
import { freeMemory } from '@/host/ground'
import { handle } from '@/host/handlers'
import { systemFolder } from '@/host/paths'
import type { AppWindows } from '@/platform/shell'
import { frameCacheDir } from './frameCache'

/**
 * A failed comfyMemoryMb becomes null and leaves the other figures standing; a failing freeMemory
 * rejects the whole answer.
 */
const systemMemory = async (): Promise<SystemMemory> => ({
  availableMb: await freeMemory(),
  totalMb: Math.floor(totalmem() / 1024 ** 2),
  comfyMb: await comfyMemoryMb().catch(() => null),
})

/**
 * The updater compares releases with this while none is waiting.
 */
export const APP_VERSION: string = import.meta.env.VITE_APP_VERSION ?? ''

export function registerInfoHandlers(app: AppWindows) {
  handle('app:getInfo', () => ({
    platform: process.platform,
    arch: process.arch,
    version: APP_VERSION,
    shellVersion: APP_VERSION,
    engineVersion: app.shell?.engine ?? '',
    runtimeVersion: process.versions.node,
    cachePath: frameCacheDir(),
    userDataPath: systemFolder('userData'),
  }))
  handle('app:memory', systemMemory)
  handle('app:getPath', (_, name) => systemFolder(name))
}
