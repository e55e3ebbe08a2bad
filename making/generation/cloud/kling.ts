import { type CloudAnswer, cloudService } from './service'
import { type CloudVideoOptions, videoClient } from './videoJob'

const kling = cloudService({
  service: 'kling',
  label: 'Kling',
  base: 'https://api.klingai.com/v1',
  noKey: 'Bitte hinterlege deinen Kling API-Key in den Einstellungen.',
  headers: { 'Content-Type': 'application/json' },
})

const RATIOS = ['16:9', '9:16', '1:1', '4:3', '3:2']

interface Task {
  task_id: string
  task_status?: string
  task_status_msg?: string
  task_result?: { videos?: { url?: string }[] }
}
type Answer = CloudAnswer<{ code?: number; message?: string; data?: Task }>

/** The task, or the refusal: also a 200 may hold one. */
function taskOf(answer: Answer, what: string): Task {
  const { status, body } = answer
  if (status === 200 && body?.code === 0 && body.data) return body.data
  throw kling.fail(body?.message || `Kling ${what} (${status})`, answer)
}

async function submit(prompt: string, options: CloudVideoOptions) {
  const { imageUrl, duration, aspectRatio = '16:9', model, mode } = options
  const ratio = aspectRatio || '16:9'
  if (!RATIOS.includes(ratio))
    throw kling.fail(`Kling unterstützt das Format ${ratio} nicht (möglich: ${RATIOS.join(', ')}).`)
  const kind = imageUrl ? 'image2video' : 'text2video'
  const body = {
    model_name: model || 'kling-v2-master',
    prompt,
    duration: String(duration || 5),
    aspect_ratio: ratio,
    mode: mode || 'std',
    ...(imageUrl && { image: imageUrl.startsWith('data:') ? imageUrl.split(',')[1] : imageUrl }),
  }
  const answer: Answer = await kling.post(`/videos/${kind}`, body)
  return { id: kling.idIn(taskOf(answer, imageUrl ? 'i2v error' : 'error').task_id), kind }
}

export const generateVideoWithPolling = videoClient({
  idName: 'taskId',
  pollSeconds: 300,
  submit,
  timedOut: (minutes) => kling.fail(`Kling Videogenerierung Timeout (${minutes} Min.)`),
  async look({ id, kind }, _index, onProgress) {
    const task = taskOf((await kling.request(`/videos/${kind}/${id}`)) as Answer, 'poll error')
    if (task.task_status === 'failed')
      throw kling.failedJob(
        `Kling Videogenerierung fehlgeschlagen: ${task.task_status_msg || 'Unknown error'}`,
      )
    if (task.task_status !== 'succeed') {
      onProgress(task.task_status === 'processing' ? 50 : 14)
      return undefined
    }
    onProgress(100)
    return kling.addressIn(task.task_result?.videos?.[0]?.url)
  },
})
