// Installs what a fresh machine lacks.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'

const root = resolve(import.meta.dirname, '..')

export async function setUp() {
  if (!existsSync(join(root, 'node_modules', 'vite'))) {
    console.log('Installing the Node packages …')
    const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund'], { cwd: root, stdio: 'inherit' })
    if (status !== 0) process.exit(status ?? 1)
  }
}
