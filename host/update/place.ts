import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { succeeds } from '@/common/async'
import { BUILD_DIR } from '@/host/environment'

/** The application folder around a program; none for one that lies in no such folder. */
export function bundleOf(execPath: string): string | null {
  const end = execPath.indexOf('.app/Contents/')
  return end < 0 ? null : execPath.slice(0, end + '.app'.length)
}

/** Whether the user may put another folder in its place. */
export async function replaceable(bundle: string | null): Promise<boolean> {
  // Run from a disk image, or from the read-only copy that the system makes of a fresh download.
  if (!bundle || bundle.startsWith('/Volumes/') || bundle.includes('/AppTranslocation/')) return false
  return succeeds(access(dirname(bundle), constants.W_OK))
}

interface Installed {
  /** The folder that a new version replaces. */
  app: string | null
  /** Written when the application is packaged; a copy without it runs from its sources. */
  config: string
  feedFile: string
  /** Starts what lies there. */
  open: string[]
}

const FEED_FILES: Partial<Record<NodeJS.Platform, string>> = {
  win32: 'latest.yml',
  darwin: `latest-mac-${process.arch}.yml`,
}

export function installed(): Installed {
  const feedFile = FEED_FILES[process.platform] ?? 'latest-linux.yml'
  const app = bundleOf(process.execPath)
  if (app)
    return { app, config: join(app, 'Contents/Resources/app-update.yml'), feedFile, open: ['open', app] }
  return {
    app: BUILD_DIR,
    config: join(BUILD_DIR, 'app-update.yml'),
    feedFile,
    open: [process.execPath, join(BUILD_DIR, 'host', 'main.js')],
  }
}
