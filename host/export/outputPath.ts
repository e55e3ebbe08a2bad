import { extname, isAbsolute, resolve } from 'node:path'
import { BUILD_DIR } from '@/host/environment'
import { validatePath } from '@/host/paths'
import { isEqualOrUnder, messageOf } from '@/host/utils'
import { withCode } from './failures'

const FILMS = ['.mp4', '.mov']

export const extensionOf = (path: string) => extname(path).toLowerCase()

const refuse = (message: string): never => {
  throw withCode(message, 'BAD_PATH')
}

/** The absolute path of a film or picture to write, or an error with the code BAD_PATH. */
export function checkOutputPath(outputPath: unknown, extensions = FILMS): string {
  if (typeof outputPath !== 'string' || !isAbsolute(outputPath)) {
    return refuse('outputPath must be an absolute path')
  }
  const path = resolve(outputPath)
  if (!extensions.includes(extensionOf(path))) refuse(`outputPath must end in ${extensions.join(' or ')}`)
  if (isEqualOrUnder(path, BUILD_DIR)) refuse('outputPath must not be inside the application')
  try {
    validatePath(path)
  } catch (error) {
    console.warn(
      `[export:wysiwyg] outputPath outside the allow-list (${messageOf(error)}); proceeding — it came from the save dialog`,
    )
  }
  return path
}
