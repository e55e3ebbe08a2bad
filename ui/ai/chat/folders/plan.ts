import { isRecord, listIn, recordsIn } from '@/common/basics'
import { withoutThoughts } from '@/common/models'
import { asFolderName } from '@/common/names'
import { createQwenTransport, parseModelJson, type QwenTransport } from '@/making/model'

/** What a request wants done with folders, as the model reads it. */
export interface FolderPlan {
  create?: unknown
  create_range?: unknown
  move?: unknown
  use_folder?: unknown
  rest?: unknown
}

/** More at once would be a slip of the tongue. */
export const MOST_FOLDERS = 100

const FOLDER_PLAN_PROMPT = [
  'You read a request to a video editing app and pull out what it asks to do with PROJECT FOLDERS.',
  'A project folder groups projects (e.g. the episodes of one series, or videos in one style).',
  'Folders for the media INSIDE one project are not meant: a request for those leaves everything empty and goes into rest.',
  'Answer with one JSON object and nothing else:',
  '{"create": [{"name": "...", "kind": "series" or "style"}],',
  '"create_range": [{"pattern": "Season {n}", "from": 1, "to": 25, "kind": "series"}],',
  '"move": [{"project": "words of a project name", "folder": "folder name"}],',
  '"use_folder": "the folder the NEXT video should be made in, or null",',
  '"rest": "everything else the request asks for, in its own words, for example making a video, or an empty text"}.',
  'Use create_range for numbered folders instead of writing every name.',
  'If the request wants folders but names none, invent clear, distinct names that fit what it says.',
  'Make exactly as many folders as it asks.',
  'kind is "style" only for a folder of one editing style, else "series".',
  "Keep the user's language for names.",
  'Folder work never goes into rest.',
].join(' ')

const listed = (items: readonly { name: string }[]) => items.map(({ name }) => name).join(' | ')

/** Null when the model can't tell. */
export async function askFolderPlan(
  text: string,
  { folders, projects }: Record<'folders' | 'projects', readonly { name: string }[]>,
  transport: Pick<QwenTransport, 'chatBlocking'> = createQwenTransport(),
): Promise<FolderPlan | null> {
  const question = [
    `Request: ${text}`,
    `Existing folders: ${listed(folders) || 'none'}`,
    ...(projects.length > 0 ? [`Existing projects: ${listed(projects)}`] : []),
  ]
  const answer = await transport.chatBlocking({
    messages: [
      { role: 'system', content: FOLDER_PLAN_PROMPT },
      { role: 'user', content: question.join('\n') },
    ],
    temperature: 0.2,
    max_tokens: 4096,
    response_format: { type: 'json_object' },
    requestId: `folder_request_${Date.now()}`,
  })
  const plan = answer.ok ? parseModelJson(withoutThoughts(answer.fullText)) : null
  return isRecord(plan) ? plan : null
}

interface NewFolder {
  name: string
  kind: 'series' | 'style'
}

export function folderPlanEntries({ create, create_range }: FolderPlan): NewFolder[] {
  const entries: NewFolder[] = []
  const add = (name: unknown, kind: unknown) => {
    const clean = asFolderName(String(name ?? ''))
    if (clean) entries.push({ name: clean, kind: kind === 'style' ? 'style' : 'series' })
  }
  for (const entry of listIn(create))
    if (isRecord(entry)) add(entry.name, entry.kind)
    else add(entry, null)
  for (const { pattern, from, to, kind } of recordsIn(create_range)) {
    const [first, last] = [from, to].map((value) => Number.parseInt(String(value), 10))
    if (Number.isNaN(first) || Number.isNaN(last) || !pattern) continue
    const step = first! <= last! ? 1 : -1
    // One more than are made, so that whoever makes them knows.
    for (let n = first!; entries.length <= MOST_FOLDERS && (last! - n) * step >= 0; n += step) {
      const name = String(pattern)
      add(name.includes('{n}') ? name.replaceAll('{n}', String(n)) : `${name} ${n}`, kind)
    }
  }
  return entries
}
