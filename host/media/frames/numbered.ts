import { join } from 'node:path'

/** Numbered pictures as FFmpeg names them: "%" in the folder's own name would be taken for a number. */
export const numberedIn = (folder: string, pattern: string) => join(folder.replaceAll('%', '%%'), pattern)
