/*
 * Writes a small theme for GTK 3 and GTK 4 below the profile folder and answers the environment
 * variables that make GTK programs pick it up. On other platforms it writes nothing and answers an
 * empty object.
 */
import { mkdir } from 'node:fs/promises'
import { delimiter, join } from 'node:path'
import { writeIfPossible } from './profile'

const NAME = 'Zerquill'
const GROUND = 'window, .background, headerbar, .titlebar { background: #131313; color: #e8e8e8; }'
const DARK_THEMES = {
  'gtk-3.0': 'resource:///org/gtk/libgtk/theme/Adwaita/gtk-contained-dark.css',
  'gtk-4.0': 'resource:///org/gtk/libgtk/theme/Default/Default-dark.css',
}

/** On Linux an empty window has the colour of the desktop's theme; ours is that of our pages. */
export async function frameTheme(profileDir: string): Promise<NodeJS.ProcessEnv> {
  if (process.platform !== 'linux') return {}
  for (const [version, dark] of Object.entries(DARK_THEMES)) {
    const folder = join(profileDir, 'themes', NAME, version)
    await mkdir(folder, { recursive: true })
    await writeIfPossible(join(folder, 'gtk.css'), `@import url("${dark}");\n${GROUND}\n`)
  }
  // Setting this variable replaces the default, so the system's folders must follow ours or
  // programs lose their shared data.
  const folders = process.env.XDG_DATA_DIRS || '/usr/local/share:/usr/share'
  return { GTK_THEME: NAME, XDG_DATA_DIRS: [profileDir, folders].join(delimiter) }
}
