import { randomBytes } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { userDataDir } from '@/host/engines/voices'

export const homeDir = () => process.env.ZQ_BLOCKOUT_HOME || join(userDataDir(), 'blockout')
export const blenderDir = () => join(homeDir(), 'blender')
export const outDir = () => join(homeDir(), 'out')
export const jobsDir = () => join(homeDir(), 'jobs')
export const stampFile = () => join(homeDir(), 'install.json')
export const sourceDir = () => join(enginesFolder(), 'blockout')

export async function ensureDirs() {
  for (const folder of [homeDir(), outDir(), jobsDir()]) await mkdir(folder, { recursive: true })
}

export const newJobId = () => `${Date.now().toString(36)}_${randomBytes(4).toString('hex')}`
