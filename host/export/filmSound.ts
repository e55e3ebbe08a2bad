import { randomUUID } from 'node:crypto'
import { type FileHandle, open } from 'node:fs/promises'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { ExportAudioMix } from '@/common/export'
import type { Shell } from '@/platform/shell'
import type { ExportWindow } from './wysiwygWindow'

const PREFIX = '/__film-sound/'

/** Files that pages are writing, by the last part of their address. */
const receivers = new WeakMap<Shell, Map<string, FileHandle>>()

async function append(file: FileHandle | undefined, request: IncomingMessage, response: ServerResponse) {
  if (!file || request.method !== 'POST') {
    response.writeHead(file ? 405 : 404).end()
    return
  }
  for await (const chunk of request) await file.appendFile(chunk)
  response.writeHead(204).end()
}

function receiversOf(shell: Shell): Map<string, FileHandle> {
  let files = receivers.get(shell)
  if (!files) {
    const open = new Map<string, FileHandle>()
    shell.route(PREFIX, (request, response, url) =>
      append(open.get(url.pathname.slice(PREFIX.length)), request, response),
    )
    receivers.set(shell, (files = open))
  }
  return files
}

/** Lets an export page mix the sound of its film into a WAV file. Null when there is nothing to hear. */
export async function renderFilmSound(
  shell: Shell,
  { window }: Pick<ExportWindow, 'window'>,
  path: string,
): Promise<ExportAudioMix | null> {
  const files = receiversOf(shell)
  const id = randomUUID()
  const file = await open(path, 'w')
  files.set(id, file)
  try {
    return await window.evaluate<ExportAudioMix | null>(
      `__exporter.renderAudio(${JSON.stringify(PREFIX + id)})`,
    )
  } finally {
    files.delete(id)
    await file.close()
  }
}
