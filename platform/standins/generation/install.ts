/*
 * Bundles the server program with Vite and puts it behind the paths of a Python installation: the
 * interpreter is a link to the running Node, and main.py holds a line of JavaScript that loads the
 * bundle.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { build } from 'vite'
import { LOCAL_MODELS, type LocalModelId, weightPath } from '@/common/generation'

const root = resolve(import.meta.dirname, '../../..')

/**
 * Lays out a folder as the real server's installation: its `.venv/bin/python` runs `main.py`, and the
 * weight files of `models` are there, empty. Name it `COMFYUI_HOME`.
 */
export async function installGeneration(
  folder: string,
  models: readonly LocalModelId[] = Object.keys(LOCAL_MODELS) as LocalModelId[],
) {
  const built = join(folder, 'build')
  // emptyOutDir is set because Vite does not by itself clear an output folder outside its root.
  await build({
    configFile: false,
    logLevel: 'error',
    root,
    publicDir: false,
    resolve: { alias: { '@': root } },
    build: {
      outDir: built,
      emptyOutDir: true,
      target: 'node20',
      ssr: join(import.meta.dirname, 'program.ts'),
      rollupOptions: { output: { entryFileNames: 'program.mjs' } },
    },
  })
  mkdirSync(join(folder, '.venv/bin'), { recursive: true })
  // Throws if the link already exists, so the folder must not have been laid out before.
  symlinkSync(process.execPath, join(folder, '.venv/bin/python'))
  writeFileSync(join(folder, 'main.py'), "import('./build/program.mjs')\n")
  for (const path of models.flatMap((id) => LOCAL_MODELS[id]).map(weightPath)) {
    const file = join(folder, 'models', path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, '')
  }
}
