import { hostname } from 'node:os'
import { mayFail } from '@/common/basics'
import type { Shell } from '@/platform/shell'
import { graphicsMode, thisMachine } from './graphicsMode'

interface GraphicsRecord {
  vendorId?: number
  deviceId?: number
  active: boolean
  host: string
  gpuMode: string
  /** What the page engine really does on the card, beside the mode that was asked for. */
  features: Record<string, string>
}

let record: GraphicsRecord | null = null
export const getGraphicsRecord = () => record

export async function recordGraphics(shell: Shell) {
  await mayFail('[boot] getGPUInfo failed:', async () => {
    const { devices, features } = await shell.graphics()
    const host = hostname()
    record = {
      ...devices[0],
      active: devices.length > 0,
      host,
      gpuMode: graphicsMode(thisMachine()),
      features,
    }
    console.log(`[boot] host=${host} gpu=${JSON.stringify(record)}`)
  })
}
