/*
 * Appends one line of JSON for each model call to a file, shortened so that long prompts don't
 * swell it. The size is checked before each entry, and a file past its limit is emptied as a
 * whole. Failures are swallowed, and an empty file name turns it off.
 */
import { appendFileSync, statSync, writeFileSync } from 'node:fs'
import { attempt } from '@/common/basics'

const MAX_FIELD_CHARS = 24_000
const MAX_FILE_BYTES = 40 * 1024 * 1024
const MAX_SYSTEM_CHARS = 400

interface FileOperations {
  size(path: string): number
  append(path: string, text: string): void
  write(path: string, text: string): void
}

const REAL_FILES: FileOperations = {
  size: (path) => statSync(path).size,
  append: appendFileSync,
  write: writeFileSync,
}

interface TranscriptOptions extends Partial<FileOperations> {
  /** Empty for none. */
  file: string
  maxBytes?: number
  maxChars?: number
}

export interface ModelCall {
  requestId?: string | null
  model?: string | null
  messages?: unknown
  fullText?: string
  error?: string
}

/** Keeps what the model was asked and what it answered, so that a refused script can be read afterwards. */
export function createTranscript(options: TranscriptOptions) {
  const { file, maxBytes = MAX_FILE_BYTES, maxChars = MAX_FIELD_CHARS, ...files } = options
  // Operations that are passed in replace the real ones, which lets tests work without a disk.
  const { size, append, write } = { ...REAL_FILES, ...files }

  const cut = (content: unknown = ''): string => {
    const text = typeof content === 'string' ? content : (JSON.stringify(content) ?? '')
    // The marker tells how much is missing: 1001 characters with a limit of 1000 end in "…[+1
    // chars]".
    return text.length > maxChars ? `${text.slice(0, maxChars)}…[+${text.length - maxChars} chars]` : text
  }
  // A file that doesn't exist yet makes `statSync` throw and counts as 0 bytes.
  const sizeOrNone = () => attempt(() => size(file), 0)

  return {
    file,
    append({ requestId, model, messages, fullText, error }: ModelCall): void {
      if (!file) return
      try {
        // Anything but a list counts as no messages.
        const list: { role?: unknown; content?: unknown }[] = Array.isArray(messages) ? messages : []
        const entry = {
          t: new Date().toISOString(),
          requestId: requestId ?? null,
          model: model ?? null,
          msgCount: list.length,
          system: cut(list.find(({ role }) => role === 'system')?.content ?? '').slice(0, MAX_SYSTEM_CHARS),
          ask: cut(list.findLast(({ role }) => role === 'user')?.content ?? ''),
          reply: cut(fullText),
          ...(error && { error: cut(error) }),
        }
        // The new entry isn't counted, so the file may pass the limit by one entry.
        if (sizeOrNone() > maxBytes) write(file, '')
        append(file, `${JSON.stringify(entry)}\n`)
      } catch {
        // a transcript never breaks a call
      }
    },
  }
}
