/*
 * Works out from the application's server setting and the environment where ComfyUI is, how to
 * start it and which models it has. Nothing is cached, so a changed setting takes effect at the
 * next call. The other functions build on comfySettings, whose elsewhere decides whether the
 * server is on this machine.
 */
import { existsSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { attempt } from '@/common/basics'
import { LOCAL_MODELS, type LocalModelId, weightPath } from '@/common/generation'
import type { AttentionMode, ComfyInspection } from '@/host/bridge'
import { pythonIn } from '@/host/ground'
import { ownServers } from '@/host/servers'

/** Where the server is and how it is started; read at each use. */
export function comfySettings() {
  const { generation = '' } = ownServers()
  const address = /^https?:/.test(generation) ? new URL(generation) : null
  const isHere = address?.hostname === '127.0.0.1'
  return {
    root: (!address && generation) || process.env.COMFYUI_HOME || join(homedir(), 'dev', 'ComfyUI'),
    port: (isHere && (address.port || '80')) || process.env.COMFYUI_PORT || '8188',
    /** The address of a server on another computer, which somebody else looks after. */
    elsewhere: address && !isHere ? generation : null,
  }
}

export function comfyAddress(): string {
  const { elsewhere, port } = comfySettings()
  return elsewhere ?? `http://127.0.0.1:${port}`
}

export const interpreter = (root: string): string => pythonIn(join(root, '.venv'))

/** Whether the faster mode is installed and wanted. */
export function hasSageAttention(root: string): boolean {
  if (process.env.COMFYUI_SAGE_ATTENTION === '0') return false
  const libraries = join(root, '.venv', 'lib')
  // The folder below lib carries the Python version in its name, so each is tried; a missing lib
  // counts as not installed.
  return attempt(
    () =>
      readdirSync(libraries).some((name) =>
        existsSync(join(libraries, name, 'site-packages', 'sageattention')),
      ),
    false,
  )
}

export function launchArgs(mode: AttentionMode): string[] {
  const { port } = comfySettings()
  return [
    ...['main.py', '--listen', '127.0.0.1', '--port', port],
    ...(mode === 'sage' ? ['--use-sage-attention'] : []),
    ...(process.env.COMFYUI_FAST_DISK === '0' ? [] : ['--fast-disk']),
  ]
}

function stateOf(root: string, id: LocalModelId) {
  // A model is ready when all its weights exist; one .part file beside a missing weight makes it
  // downloading.
  const missing = LOCAL_MODELS[id]
    .map((key) => join(root, 'models', weightPath(key)))
    .filter((path) => !existsSync(path))
  if (missing.length === 0) return 'ready' as const
  return missing.some((path) => existsSync(`${path}.part`)) ? 'downloading' : 'missing'
}

/** What is installed; nothing is started or opened. */
export function inspect(): ComfyInspection {
  const { root, elsewhere } = comfySettings()
  const ids = Object.keys(LOCAL_MODELS) as LocalModelId[]
  return {
    installed: elsewhere !== null || existsSync(interpreter(root)),
    root,
    baseUrl: comfyAddress(),
    models: Object.fromEntries(ids.map((id) => [id, stateOf(root, id)])) as ComfyInspection['models'],
  }
}
