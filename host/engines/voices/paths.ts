/*
 * Decides where the voice engine and its files are. Environment variables go before the defaults,
 * and as the paths are functions, a changed variable counts from the next call.
 */
import { join } from 'node:path'
import { enginesFolder } from '@/host/analysis'
import { ensureFolder } from '@/host/ground'
import { systemFolder } from '@/host/paths'

/** Where all local engines keep what they load. */
export const userDataDir = () => process.env.ZQ_USER_DATA || systemFolder('userData')

export const engineParent = () => process.env.ZQ_VOICE_ENGINE_DIR || enginesFolder()
export const engineDir = () => join(engineParent(), 'voice_engine')

/**
 * Models, cache, takes and references lie below this folder and move with it.
 */
export const homeDir = () => process.env.ZQ_VOICES_HOME || join(userDataDir(), 'voices')
export const modelsDir = () => join(homeDir(), 'models')
export const cacheDir = () => join(homeDir(), 'cache')
export const takesDir = () => join(homeDir(), 'takes')
export const refsDir = () => join(homeDir(), 'refs')

/**
 * Goes one by one, with the parent first.
 */
export async function ensureDirs() {
  for (const folder of [homeDir(), modelsDir(), cacheDir(), takesDir(), refsDir()]) await ensureFolder(folder)
}
