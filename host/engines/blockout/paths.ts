/*
 * Fixes where blockout keeps its files: everything but the script source lies under one home
 * folder, which a variable can move. The paths are functions, so a change of that variable counts
 * at the next call.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { userDataDir } from '@/host/engines/voices'
import { ensureFolder } from '@/host/ground'

export const homeDir = () => process.env.ZQ_BLOCKOUT_HOME || join(userDataDir(), 'blockout')
export const blenderDir = () => join(homeDir(), 'blender')
export const outDir = () => join(homeDir(), 'out')
export const jobsDir = () => join(homeDir(), 'jobs')
export const stampFile = () => join(homeDir(), 'install.json')
export const sourceDir = () => join(enginesFolder(), 'blockout')

export async function ensureDirs() {
  for (const folder of [homeDir(), outDir(), jobsDir()]) await ensureFolder(folder)
}

/**
 * Milliseconds in base 36, then 8 random hex digits, so that jobs begun in the same millisecond
 * still get different names in practice.
 */
export const newJobId = () => `${Date.now().toString(36)}_${randomBytes(4).toString('hex')}`
