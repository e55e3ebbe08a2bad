import { inWords } from '@/common/reasons'
import { createStore } from '@/common/store'
import {
  desktop,
  type SocialPlatform,
  type SocialPost,
  type SocialProgress,
  type SocialVideo,
} from '@/host/bridge'
import { whileAtWork } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'

/** One film on its way to one platform. It goes on when its dialog is closed. */
export interface Post {
  id: string
  platform: SocialPlatform
  /** What people call the platform. */
  label: string
  filePath: string
  title: string
  status: 'waiting' | 'posting' | 'done' | 'failed' | 'cancelled'
  progress: Pick<SocialProgress, 'sent' | 'total' | 'phase'>
  result?: SocialPost
  error?: string
}

interface PostOrder extends Pick<Post, 'platform' | 'label'> {
  video: SocialVideo
}

export const posts = createStore<readonly Post[]>([])

export const isUnderWay = ({ status }: Post) => status === 'waiting' || status === 'posting'

/** Files whose posts somebody sees end. */
const watched = new Map<string, number>()
let isFollowing = false
let count = 0

const find = (id: string) => posts.get().find((post) => post.id === id)
const change = (id: string, fields: Partial<Post>) =>
  posts.set((all) => all.map((post) => (post.id === id ? { ...post, ...fields } : post)))

function follow() {
  if (isFollowing) return
  isFollowing = true
  desktop().social.onProgress(({ jobId, sent, total, phase }) =>
    change(jobId, { progress: { sent, total, phase } }),
  )
}

function tellEnd({ filePath, status, title, label, error, result }: Post) {
  const upload = `${filePath} ${label}`
  if (status === 'done') globalToast.hasWorked(upload)
  if (watched.has(filePath)) return
  const film = title ? `„${title}“` : 'Das Video'
  if (status === 'done')
    globalToast.success(
      result?.pending
        ? `${film} ist bei ${label} angekommen und wird dort noch verarbeitet.`
        : `${film} ist auf ${label} gepostet.`,
      6000,
    )
  if (status === 'failed')
    globalToast.persistentError(
      error?.includes(label)
        ? `${film} wurde nicht gepostet. ${error}`
        : `${film} konnte nicht auf ${label} gepostet werden: ${error}`,
      upload,
    )
}

/** Nobody need be told about the ends of what is looked at. */
export function watchPostsOf(filePath: string): () => void {
  watched.set(filePath, (watched.get(filePath) ?? 0) + 1)
  return () => {
    const left = watched.get(filePath)! - 1
    if (left > 0) watched.set(filePath, left)
    else watched.delete(filePath)
  }
}

async function carryOut(id: string, { platform, video }: PostOrder) {
  if (find(id)?.status !== 'waiting') return
  change(id, { status: 'posting' })
  const answer = await desktop()
    .social.post(platform, video, id)
    .catch((error) => ({ success: false as const, error: inWords(error) }))
  // What had arrived before somebody stopped it is there to be seen.
  if (answer.success) change(id, { status: 'done', result: answer.result })
  else if (find(id)?.status !== 'cancelled')
    change(id, { status: 'failed', error: inWords(answer.error) || 'Das hat nicht geklappt.' })
  tellEnd(find(id)!)
}

/** Uploads films one after another; resolves when all have ended, however they did. */
export async function postVideos(orders: readonly PostOrder[]): Promise<void> {
  follow()
  const begun = orders.map(({ platform, label, video: { filePath, title = '' } }): Post => {
    const id = `${Date.now()}-${count++}`
    return { id, platform, label, filePath, title, status: 'waiting', progress: { sent: 0, total: 0 } }
  })
  const isAgain = (post: Post) =>
    begun.some(({ filePath, platform }) => filePath === post.filePath && platform === post.platform)
  posts.set((all) => [...all.filter((post) => !isAgain(post)), ...begun])
  const upload = async () => {
    for (const [at, order] of orders.entries()) await carryOut(begun[at]!.id, order)
  }
  // Films that were rendered into their projects would get lost on their way, and those that wait, too.
  const work = begun.reduce(
    (next, { filePath }) =>
      () =>
        whileAtWork(filePath, next, 'Ein Video wird noch hochgeladen: Der Upload bricht sonst ab.'),
    upload,
  )
  await work()
}

export function cancelPost({ id, status }: Post): void {
  change(id, { status: 'cancelled' })
  if (status === 'posting') void desktop().social.cancel(id)
}

/** Called when a dialog opens: what ended before is no news. */
export const forgetEnded = () => posts.set((all) => all.filter(isUnderWay))
