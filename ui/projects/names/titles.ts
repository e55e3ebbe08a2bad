/*
 * Finds a title for a project and renames it. A given title that survives cleaning is used
 * directly; otherwise the local model is asked, and its answer must be more than an echo of the
 * request. Failures don't reach the caller as exceptions: they end as an empty title or an answer
 * without success.
 */
import type { ModelCallFailure } from '@/common/models'
import { cleanTitle, isPromptName } from '@/common/names'
import { type RenameAnswer, renameProject } from './rename'

const PROJECT_TITLE_PROMPT = [
  'You are a video editor naming a new project in your project list.',
  'Name it after WHAT THE VIDEO IS ABOUT (its subject, person, topic or story), the way an editor names a project,',
  'never after the instruction.',
  'Never start with the words Edit, Make, Create, I want, Video or Project.',
  'Title Case, 2 to 5 words; add the kind of edit or the episode when the request says so.',
  'Answer with the name only: no quotes, no explanation, no full stop.',
  'Write it in the language of the request.',
  'Examples:',
  '"edit the video so that the man acts like a pirate" → Man Pirate Edit',
  '"make episode 2 of my tavern role play series" → Tavern Role Play – Episode 2',
  '"how do orcas use sound waves to hunt?" → Orca Sonar Explained',
  '"erstelle ein Werbevideo für mein Chiliöl von Rossi" → Rossi Chiliöl Werbung',
].join(' ')

/**
 * Keeps the ids of two requests apart that start in the same millisecond.
 */
let requests = 0

interface TitleRequest {
  prompt?: string | null
  fileNames?: readonly string[]
  /** Hears why the model gave no answer. */
  onFailure?: (failure: ModelCallFailure) => void
}

/**
 * Evens out case, whitespace and ellipses, so that title and request can be compared as text.
 */
const plain = (text: string) =>
  text
    .toLowerCase()
    .replace(/[\s…]+/g, ' ')
    .trim()

/** A title that only says the request again names nothing. */
function repeats(title: string, request: string): boolean {
  const text = plain(title)
  // Short titles may well be words of the request, so being contained in it counts only from 15
  // characters. For "make a video about orcas and sound", the title "Make A Video About Orcas" has
  // 24 and is refused, while "Orcas" with 5 is left to the second check.
  return text !== '' && ((text.length >= 15 && plain(request).includes(text)) || isPromptName(title, request))
}

/** A title from the local language model; empty when there is none. */
export async function askProjectTitle({ prompt, fileNames = [], onFailure }: TitleRequest): Promise<string> {
  const ask = globalThis.desktopApi?.qwen?.chatBlocking
  const request = prompt?.trim()
  // File names alone aren't enough to ask; they only accompany a request.
  if (!ask || !request) return ''
  const files = fileNames.length > 0 ? `\nVideos in the project: ${fileNames.join(', ')}` : ''
  try {
    const answer = await ask({
      messages: [
        { role: 'system', content: PROJECT_TITLE_PROMPT },
        { role: 'user', content: `Request: ${request}${files}` },
      ],
      temperature: 0.3,
      max_tokens: 40,
      requestId: `project_title_${Date.now()}_${++requests}`,
    })
    if (!answer?.ok) {
      // Only a failure that the model reports is passed on. A missing answer or a thrown error is
      // logged and gives an empty title too.
      if (answer) onFailure?.(answer)
      console.warn('[projectTitle] no title from the model:', answer?.error ?? 'no answer')
      return ''
    }
    const title = cleanTitle(answer.fullText)
    // At least one letter of any script is needed, so "2024" or a lone dash is no title.
    if (/\p{L}/u.test(title) && !repeats(title, request)) return title
    console.warn('[projectTitle] the model gave no usable title:', answer.fullText)
  } catch (error) {
    console.warn('[projectTitle] title request failed:', error instanceof Error ? error.message : error)
  }
  return ''
}

interface RetitleRequest extends TitleRequest {
  projectPath: string
  projectId?: string | null
  currentName?: string | null
  title?: string | null
}

/** Names a project after what its video is about, unless the user has named it meanwhile. */
export async function retitleProject(request: RetitleRequest): Promise<RenameAnswer> {
  const { projectPath, projectId, currentName, title } = request
  try {
    // The model is asked only when cleaning leaves nothing of the given title, which spares a slow
    // call.
    const name = cleanTitle(title) || (await askProjectTitle(request))
    if (!name || name === currentName) return { success: false }
    // The current name goes along as the condition, because the user may type another while the
    // model is still answering. Without a current name nothing is spread in, and the rename has no
    // condition.
    return await renameProject({ projectPath, projectId, name, ...(currentName && { ifName: currentName }) })
  } catch {
    return { success: false }
  }
}
