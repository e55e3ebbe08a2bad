/*
 * Gathers free, total and comfy memory in megabytes, with null for a comfy figure that could not
 * be had.
 */
import { totalmem } from 'node:os'
import type { SystemMemory } from '@/host/bridge'
import { comfyMemoryMb } from '@/host/engines/comfy'
import { freeMemory } from '@/host/ground'

export const systemMemory = async (): Promise<SystemMemory> => ({
  availableMb: await freeMemory(),
  totalMb: Math.floor(totalmem() / 1024 ** 2),
  comfyMb: await comfyMemoryMb().catch(() => null),
})
