// Builds pages, bridge script and host into one folder: `node scripts/build.mjs [folder] [--dev-pages]`.
import { existsSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build } from 'vite'
import { writeLicences } from './licences.mjs'
import { shippedFonts } from './shipped-fonts.mjs'

const root = resolve(import.meta.dirname, '..')

// A test runner's own value would put the slow development build of the libraries into the pages.
process.env.NODE_ENV = 'production'
const { version } = JSON.parse(readFileSync(resolve(root, 'package.json'), 'utf8'))

/**
 * A relative outDir counts from the working directory, not from the root; the command line below
 * passes a full path.
 */
export async function buildAll(outDir, { devPages = false } = {}) {
  // Spread first into each build, so that a build can set its own values over these. No Vite
  // config file is read, so what a build needs must be given here. The version is put into the
  // code as text and needs the quotes from JSON.stringify.
  const shared = {
    configFile: false,
    logLevel: 'warn',
    resolve: { alias: { '@': root } },
    define: { 'import.meta.env.VITE_APP_VERSION': JSON.stringify(version) },
  }
  const input = { index: resolve(root, 'ui/index.html'), dialog: resolve(root, 'ui/dialog.html') }
  if (devPages) input.dev = resolve(root, 'ui/dev.html')
  // What runs in a window before its page: the bridge to the host, and what the window itself needs.
  const pageScripts = { bridge: 'host/bridge/page.ts', window: 'platform/shell/page/index.ts' }
  // The builds run at the same time and each empties its folder first. That works because pages,
  // bridge, window and host are separate folders; two builds in one could wipe each other's files.
  await Promise.all([
    build({
      ...shared,
      root: resolve(root, 'ui'),
      base: './',
      publicDir: existsSync(resolve(root, 'resources/public')) ? resolve(root, 'resources/public') : false,
      plugins: [react(), tailwind(), shippedFonts()],
      worker: { format: 'es' },
      build: {
        outDir: resolve(outDir, 'pages'),
        emptyOutDir: true,
        target: 'es2023',
        chunkSizeWarningLimit: 4000,
        rollupOptions: { input },
      },
    }),
    ...Object.entries(pageScripts).map(([name, entry]) =>
      build({
        ...shared,
        root,
        publicDir: false,
        build: {
          outDir: resolve(outDir, name),
          emptyOutDir: true,
          target: 'es2023',
          lib: {
            entry: resolve(root, entry),
            formats: ['iife'],
            name: `zq${name}`,
            // A fixed name without a hash, so the script is found at bridge/bridge.js or
            // window/window.js after any build.
            fileName: () => `${name}.js`,
          },
        },
      }),
    ),
    build({
      ...shared,
      root,
      publicDir: false,
      build: {
        outDir: resolve(outDir, 'host'),
        emptyOutDir: true,
        target: 'node20',
        ssr: resolve(root, 'host/main.ts'),
        minify: false,
        rollupOptions: { output: { entryFileNames: 'main.js', chunkFileNames: '[name]-[hash].js' } },
      },
    }),
  ])
  // Waits for all builds; if one fails, the error leaves buildAll before this line.
  writeLicences(outDir)
}

// Builds only when run as a script, so that importing buildAll starts nothing.
if (process.argv[1] === import.meta.filename) {
  // Flags may stand before or after the folder: "--dev-pages out" still gives out, and without a
  // folder it is dist under the root.
  const [folder = 'dist'] = process.argv.slice(2).filter((arg) => !arg.startsWith('--'))
  await buildAll(resolve(root, folder), { devPages: process.argv.includes('--dev-pages') })
}
