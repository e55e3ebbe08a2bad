import { fileNameOf } from '@/common/basics'
import { isUnfinished } from '@/common/export'
import { globalToast } from '@/ui/shell/toast'
import { enqueueExport } from '../queue/run'
import { exportQueue } from '../queue/store'
import { exportFailure, type FilmOrder, orderFilm } from './film'

/** Asks for a place and leaves the film to the queue; false when it wasn't added. */
export async function queueFilm(wish: Omit<FilmOrder, 'signal' | 'onProgress'>): Promise<boolean> {
  try {
    const order = await orderFilm(wish)
    if (!order) return false
    const id = await enqueueExport(order)
    const waits = exportQueue.get().some((job) => job.id !== id && isUnfinished(job))
    const when = waits ? 'nach den anderen Exporten' : 'im Hintergrund'
    globalToast.info(`„${fileNameOf(order.outputPath)}“ wird ${when} exportiert.`)
    return true
  } catch (error) {
    globalToast.error(exportFailure(error) ?? 'Der Export wurde abgebrochen.')
    return false
  }
}
