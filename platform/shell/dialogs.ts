/*
 * Shows the application's file and message dialogs and turns what they answer into paths or a
 * button number. The public methods work out the content and pass it to #show, which files it
 * under a random id, opens a frame in the given window or a window of its own, and waits. The page
 * in it talks to route under that id: it fetches the content, lists or makes folders, and finally
 * answers, which lets #show go on and clear up. Chosen folders are remembered separately for
 * opening and saving, and decide where the next dialog starts.
 */
import { randomUUID } from 'node:crypto'
import { mkdir, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { isDeepStrictEqual } from 'node:util'
import {
  DIALOG_PATH,
  type DialogContent,
  type MessageOptions,
  type OpenFileOptions,
  type Place,
  type SaveFileOptions,
} from '@/common/dialogs'
import { asFolderName } from '@/common/names'
import { soonAtDisk } from '@/platform/disks'
import { freePath, listFolder } from './fileDialogs'
import type { LastFolders, RouteHandler, ShellOptions, ShellWindow, WindowOptions } from './types'

type DialogOptions = Pick<ShellOptions, 'places' | 'onChosen' | 'reasonOf' | 'lastFolders' | 'onFolders'>

const SIZES = { message: [520, 260], open: [960, 640], save: [960, 640] } as const

/** The application's own dialogs: above a window, or in one of their own. */
export class Dialogs {
  /**
   * The dialogs now waiting, by id. An entry lives from just before its dialog is shown until
   * #show ends, and route answers 404 for other ids.
   */
  readonly #open = new Map<
    string,
    { window: ShellWindow | null; content: DialogContent; answer(value: unknown): void }
  >()
  readonly #openWindow: (options: WindowOptions) => Promise<ShellWindow>
  readonly #options: DialogOptions
  /**
   * Answers given in advance, first in, first out. Each file dialog takes one instead of showing
   * itself; messages do not use them.
   */
  #prepared: string[][] = []
  /**
   * Counts the frames shown in windows, so that each is closed by its own number even if several
   * are open.
   */
  #shown = 0
  #lastFolders: LastFolders

  constructor(openWindow: (options: WindowOptions) => Promise<ShellWindow>, options: DialogOptions) {
    this.#openWindow = openWindow
    this.#options = options
    this.#lastFolders = options.lastFolders ?? {}
  }

  /**
   * Makes a new object rather than changing the old one, which the receiver of onFolders may still
   * hold.
   */
  #remember(kind: keyof LastFolders, path: string) {
    this.#lastFolders = { ...this.#lastFolders, [kind]: dirname(path) }
    this.#options.onFolders?.(this.#lastFolders)
  }

  answerNext(paths: string[]) {
    this.#prepared.push(paths)
  }

  async openFile(window: ShellWindow | null, options: OpenFileOptions): Promise<string[]> {
    const paths = await this.#chooseFiles(window, options)
    this.#options.onChosen?.(paths)
    return paths
  }

  async saveFile(window: ShellWindow | null, options: SaveFileOptions): Promise<string | null> {
    const path = await this.#chooseTarget(window, options)
    if (path) this.#options.onChosen?.([path])
    return path
  }

  async #chooseFiles(window: ShellWindow | null, options: OpenFileOptions): Promise<string[]> {
    const prepared = this.#prepared.shift()
    if (prepared) return prepared
    const places = await this.#options.places()
    const start = await this.#startFolder('open', options.defaultPath, places)
    const answer = await this.#show(window, { kind: 'open', options, places, start })
    // The answer is JSON from the dialog's page, so its shape is checked; null from a cancelled
    // dialog becomes an empty list.
    const paths = Array.isArray(answer) ? answer.filter((path) => typeof path === 'string') : []
    // The first path alone decides the folder: /films/a.mp4 makes the next dialog for opening
    // start in /films.
    if (paths[0]) this.#remember('open', paths[0])
    return paths
  }

  async #chooseTarget(window: ShellWindow | null, options: SaveFileOptions): Promise<string | null> {
    const prepared = this.#prepared.shift()
    if (prepared) return prepared[0] ?? null
    const { defaultPath } = options
    const places = await this.#options.places()
    const start = await this.#startFolder('save', defaultPath && dirname(defaultPath), places)
    // Made free in the folder where the dialog really starts, which need not be that of
    // defaultPath. If clip.mp4 exists there, clip (1).mp4 is proposed.
    const name = defaultPath ? basename(await freePath(join(start, basename(defaultPath)))) : ''
    const answer = await this.#show(window, { kind: 'save', options, places, start, name })
    if (typeof answer !== 'string' || !answer) return null
    // What has a folder of its own, such as a project, says nothing about films.
    if (!defaultPath || !isAbsolute(defaultPath)) this.#remember('save', answer)
    return answer
  }

  async message(window: ShellWindow | null, options: MessageOptions): Promise<number> {
    const buttons = options.buttons?.length ? options.buttons : ['OK']
    // Unless told otherwise the last button means cancel: with three buttons that is number 2. It
    // is also the result when the dialog goes away unanswered.
    const cancelId = options.cancelId ?? buttons.length - 1
    const answer = await this.#show(window, { kind: 'message', options: { ...options, buttons, cancelId } })
    return typeof answer === 'number' ? answer : cancelId
  }

  /**
   * Takes the first candidate found on disk: the wanted folder if absolute, the last one used, for
   * saving also the place with the movie icon, then the first place. If none is found, the first
   * place is returned unchecked, or / when there are no places.
   */
  async #startFolder(
    kind: 'open' | 'save',
    wanted: string | undefined,
    places: readonly Place[],
  ): Promise<string> {
    const home = places[0]?.path ?? '/'
    const films = kind === 'save' ? places.find(({ icon }) => icon === 'movie')?.path : undefined
    const candidates = [wanted && isAbsolute(wanted) ? wanted : null, this.#lastFolders[kind], films, home]
    for (const candidate of candidates) {
      const found = candidate && (await soonAtDisk(candidate, () => stat(candidate)))
      // A candidate may be a file, as with defaultPath for opening: /films/a.mp4 then starts the
      // dialog in /films.
      if (found) return found.isDirectory() ? candidate : dirname(candidate)
    }
    return home
  }

  /** Answers null when the dialog, or the window that it stands above, goes away. */
  async #show(window: ShellWindow | null, content: DialogContent): Promise<unknown> {
    const id = randomUUID()
    const asked = [...this.#open.values()].filter((other) => other.window === window)
    // A button may be pressed twice before its dialog is there.
    if (window && asked.some((other) => isDeepStrictEqual(other.content, content))) return null
    // Entered before anything is shown, because the dialog's page asks for its content under this
    // id as soon as it loads.
    const answered = new Promise<unknown>((answer) => this.#open.set(id, { window, content, answer }))
    // Only the first answer counts, since a promise settles once; after the entry is deleted this
    // does nothing.
    const cancel = () => this.#open.get(id)?.answer(null)
    try {
      if (window && !window.closed) {
        const order = ++this.#shown
        await window.evaluate(`zerquillWindow.showDialogFrame(${JSON.stringify(id)}, ${order})`)
        const stopListening = (['closed', 'navigated', 'crashed'] as const).map((event) =>
          window.on(event, cancel),
        )
        const answer = await answered
        // The window outlives its dialogs, so without this each dialog would leave three listeners
        // behind.
        for (const stop of stopListening) stop()
        // The window may be what went away, and then there is no frame left to close.
        await window.evaluate(`zerquillWindow.closeDialogFrame(${order})`).catch(() => {})
        return answer
      }
      const [width, height] = SIZES[content.kind]
      const own = await this.#openWindow({ path: `/dialog.html#${id}`, width, height, centered: true })
      own.on('closed', cancel)
      const answer = await answered
      await own.close()
      return answer
    } finally {
      this.#open.delete(id)
    }
  }

  /** What the dialogs ask while they are open. */
  readonly route: RouteHandler = async (request, response, url) => {
    // From DIALOG_PATH/abc/list this takes the id abc and the operation list.
    const [id = '', operation] = url.pathname.slice(DIALOG_PATH.length + 1).split('/')
    const dialog = this.#open.get(id)
    if (!dialog) return void response.writeHead(404).end()
    const argument = request.method === 'POST' ? JSON.parse(await text(request)) : null
    const send = (value: unknown) =>
      response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(value))
    // A failed folder operation is still sent with status 200, as an object with error, so that
    // the dialog can show the reason and stay open.
    const refusal = (error: unknown) => ({ error: this.#options.reasonOf(error) })
    switch (operation) {
      case 'content':
        return void send(dialog.content)
      case 'list':
        return void send(await listFolder(String(argument.path), argument.showHidden === true).catch(refusal))
      case 'createFolder': {
        const path = join(String(argument.parent), asFolderName(String(argument.name)))
        return void send(await mkdir(path).then(() => ({ path }), refusal))
      }
      case 'answer':
        // Lets the waiting #show go on; the reply is sent regardless of what its caller then does.
        dialog.answer(argument)
        return void send(true)
    }
    response.writeHead(404).end()
  }
}
