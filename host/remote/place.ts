import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { jsonOrNull } from '@/common/basics'
import { isJobRunner } from '@/host/environment'
import { systemFolder } from '@/host/paths'
import { ownServers } from '@/host/servers'

/** Where a program answers that works for other devices, and what it has to be told. */
export interface PcPlace {
  /** Requests are appended to it. */
  base: string
  key: string
  /** Who asks: a device, the copy that carries out their runs, or this PC itself. */
  role: 'device' | 'runner' | 'pc'
}

/** What is relayed to the program on the PC, as it is reached from elsewhere. */
export const HOST_RELAY = '/v1/relay/host'

/** The program that works for other devices on this PC, when it runs. */
export async function pcHostHere(): Promise<PcPlace | null> {
  if (process.env.ZQ_PC_HOST === '1') return null
  const file = process.env.ZQ_PC_HOST_FILE || join(systemFolder('userData'), 'pc-host.json')
  const text = await readFile(file, 'utf8').catch(() => null)
  const found = jsonOrNull<{ port: number; token: string }>(text)
  return found && { base: `http://127.0.0.1:${found.port}`, key: found.token, role: 'pc' }
}

/** The PC that this copy was given: by the settings, or by whoever started it to carry out runs. */
export function givenPc(): PcPlace | null {
  const { ZQ_PC_ADDRESS = '', ZQ_PC_KEY = '' } = process.env
  const { pcAddress = ZQ_PC_ADDRESS, pcKey = '' } = isJobRunner() ? {} : ownServers()
  const base = pcAddress.trim().replace(/\/+$/, '')
  // The environment's key is for the environment's PC.
  const key = pcKey || (pcAddress === ZQ_PC_ADDRESS ? ZQ_PC_KEY : '')
  return base && key ? { base, key, role: isJobRunner() ? 'runner' : 'device' } : null
}

let connected: PcPlace | null = null

export function connectPc(place: PcPlace | null) {
  connected = place
}

/** The PC that this copy works against since its start; null where it works alone. */
export const connectedPc = () => connected

/** The graphics card and the engines are on another computer. */
export const isRemote = () => connected !== null

export const NO_PC = 'Diese App ist nicht mit einem PC verbunden.'

export function neededPc(): PcPlace {
  if (!connected) throw new Error(NO_PC)
  return connected
}
