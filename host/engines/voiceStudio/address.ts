import { existsSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Launch } from '@/host/engines/child'

const DEFAULT_URL = 'http://127.0.0.1:8880'

export const baseUrl = () => (process.env.VOICE_STUDIO_URL ?? '').trim().replace(/\/+$/, '') || DEFAULT_URL

const place = () => {
  const { hostname, port } = URL.canParse(baseUrl()) ? new URL(baseUrl()) : new URL(DEFAULT_URL)
  return { hostname: hostname || '127.0.0.1', port: port || '8880' }
}

/** A silent address on another computer is no reason to start a server on this one. */
const isOwnAddress = () => /^(127\.|localhost$|\[::1\]$|0\.0\.0\.0$)/.test(place().hostname)

function installOf() {
  if (process.platform === 'win32') return null
  const folder = process.env.VOICE_STUDIO_DIR || join(homedir(), 'dev/voice-studio')
  const python = join(folder, 'backend/venv/bin/python')
  return statSync(folder, { throwIfNoEntry: false })?.isDirectory() && existsSync(python)
    ? { folder, python }
    : null
}

export function startCommand(): Launch | null {
  const install = isOwnAddress() ? installOf() : null
  if (!install) return null
  const { hostname, port } = place()
  // The server installs packages on demand, which must not land in whatever started us.
  const { VIRTUAL_ENV: _, ...env } = process.env
  return {
    program: install.python,
    args: [
      ...['-m', 'backend.cli', '--engine', 'kokoro', '--device', 'cuda'],
      ...['--host', hostname, '--port', port, '--models-dir', join(homedir(), '.cache/huggingface')],
    ],
    cwd: install.folder,
    env,
  }
}
