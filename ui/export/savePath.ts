import { desktop } from '@/host/bridge'

/** Asks where a file goes; null when the user closes the question. */
export async function askSavePath(title: string, baseName: string, extension: string, kind: string) {
  const path = await desktop().dialog.saveFile({
    title,
    defaultPath: baseName + extension,
    filters: [
      { name: kind, extensions: [extension.slice(1)] },
      { name: 'Alle Dateien', extensions: ['*'] },
    ],
  })
  if (path && !path.toLowerCase().endsWith(extension))
    throw new Error(`Der Dateiname muss auf ${extension} enden.`)
  return path
}
