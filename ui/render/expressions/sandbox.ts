import {
  getQuickJS,
  type QuickJSContext,
  type QuickJSHandle,
  type QuickJSWASMModule,
} from 'quickjs-emscripten'
import library from './library.js?raw'
import { timeInPicture, tookInPicture } from './pictureTime'
import { statementsOf } from './statements'
import { askAfterFewSteps } from './steps'

/** What running code may ask of the page: texts and numbers in, texts and numbers out. */
export type HostFunctions = Record<string, (...args: (string | number)[]) => string | number>

const MEMORY_LIMIT = 32 * 1024 * 1024
/** Each failure at its end writes down all of it, so a deep one makes steps last a thousand times as long. */
const STACK_LIMIT = 128 * 1024
/** Counting steps, not time, makes code end at the same place on every machine; this many take about 20 ms. */
const MOST_STEPS = 300_000
/** Some steps take so long that their number alone would stop the window. No sound code comes near this. */
const MOST_MS = 1000
/** Once a code has met that limit, the others get less: enough to read thousands of clips on a busy machine. */
const LATER_MS = 500
/** Codes that took longer, however often they are asked for again. */
const tooSlow = new Set<string>()
/** How long each code was waited for in vain since it last answered: pictures of the editor stop it earlier. */
const waited = new Map<string, number>()
const INTERRUPTED = 'interrupted'

const COMPILED_CODES = 100

/** Uses a value of the interpreter and lets it go, also when that fails: each one kept would fill its memory. */
function using<Result>(handle: QuickJSHandle, use: (handle: QuickJSHandle) => Result): Result {
  try {
    return use(handle)
  } finally {
    if (handle.alive) handle.dispose()
  }
}

interface Compiled {
  body: QuickJSHandle
  /** More than one statement. */
  inSteps: boolean
  isSilent: boolean
}

/** Runs code of projects and templates in an interpreter of its own, bounded in time and memory. */
export class Sandbox {
  private readonly compiled = new Map<string, Compiled>()
  private readonly runBody: QuickJSHandle
  private readonly beginSteps: () => void
  private steps = 0
  private end = Number.POSITIVE_INFINITY
  private host: HostFunctions = {}

  private constructor(
    module: QuickJSWASMModule,
    private readonly vm: QuickJSContext,
  ) {
    this.beginSteps = askAfterFewSteps(module, vm, (steps) => {
      this.steps += steps
      return this.steps > MOST_STEPS || this.isLate()
    })
    vm.newFunction('host', (name, ...args) => {
      if (this.isLate()) throw new Error(INTERRUPTED)
      const answer = this.host[vm.getString(name)]!(
        ...args.map((arg) => (vm.typeof(arg) === 'number' ? vm.getNumber(arg) : vm.getString(arg))),
      )
      return typeof answer === 'number' ? vm.newNumber(answer) : vm.newString(answer)
    }).consume((host) => vm.setProp(vm.global, 'host', host))
    this.runBody = vm.unwrapResult(vm.evalCode(library, 'library.js', { strict: true }))
  }

  static async create(): Promise<Sandbox> {
    const module = await getQuickJS()
    const runtime = module.newRuntime()
    runtime.setMemoryLimit(MEMORY_LIMIT)
    runtime.setMaxStackSize(STACK_LIMIT)
    return new Sandbox(module, runtime.newContext())
  }

  /** Whether the code of this run has met the limit of time; it may not notice. */
  private isStopped = false
  private isLate = () => (this.isStopped ||= performance.now() > this.end)

  /** The number or text that the code answers, or a pair of them. Throws the code's own errors. */
  run(code: string, input: Record<string, string | number | boolean>, host: HostFunctions): unknown {
    const most = tooSlow.size ? LATER_MS : MOST_MS
    const allowed = tooSlow.has(code) ? 0 : Math.min(most, timeInPicture(code))
    if (!allowed) throw new Error(INTERRUPTED)
    const start = performance.now()
    this.end = start + allowed
    this.isStopped = false
    try {
      const value = this.evaluate(code, input, host)
      if (!this.isLate()) return value
    } finally {
      const took = performance.now() - start
      tookInPicture(code, took)
      // One long step may have been the last.
      if (this.isLate()) waited.set(code, (waited.get(code) ?? 0) + took)
      else waited.delete(code)
      if ((waited.get(code) ?? 0) >= most) tooSlow.add(code)
      this.end = Number.POSITIVE_INFINITY
    }
    throw new Error(INTERRUPTED)
  }

  private evaluate(code: string, input: Record<string, string | number | boolean>, host: HostFunctions) {
    const { vm } = this
    this.host = host
    this.steps = 0
    this.beginSteps()
    const { body, inSteps } = this.compile(code)
    const result = using(vm.newObject(), (given) => {
      for (const [name, value] of Object.entries({ ...input, inSteps }))
        using(this.handleOf(value), (handle) => vm.setProp(given, name, handle))
      return vm.unwrapResult(vm.callFunction(this.runBody, vm.undefined, body, given))
    })
    return using(result, (value) => vm.dump(value))
  }

  private handleOf(value: string | number | boolean): QuickJSHandle {
    const { vm } = this
    if (typeof value === 'number') return vm.newNumber(value)
    if (typeof value === 'string') return vm.newString(value)
    return value ? vm.true : vm.false
  }

  /** Throws what is wrong with the code; runs nothing. */
  check(code: string): void {
    if (this.compile(code).isSilent) throw new Error(NO_VALUE)
  }

  private compile(code: string): Compiled {
    const known = this.compiled.get(code)
    if (known) return known
    if (code.length > LONGEST_CODE) throw new Error(TOO_LONG)
    if (BIG_NUMBER.test(code)) throw new Error(NO_BIG_NUMBERS)
    if (this.compiled.size >= COMPILED_CODES) {
      const [oldest, { body }] = this.compiled.entries().next().value!
      body.dispose()
      this.compiled.delete(oldest)
    }
    let failure: unknown
    const statements = statementsOf(code)
    for (const text of bodiesOf(code, statements)) {
      const result = this.vm.evalCode(
        `(function (scope) { with (scope) { ${text.replace(STRICTLY_A_COLOUR, '$1')}\n} })`,
        'Expression',
      )
      if (!result.error) {
        const compiled = {
          body: result.value,
          inSteps: statements.length > 1,
          isSilent: text.endsWith(SILENT),
        }
        this.compiled.set(code, compiled)
        return compiled
      }
      failure ??= this.vm.dump(result.error)
      result.error.dispose()
    }
    throw failure
  }

  dispose() {
    for (const { body } of this.compiled.values()) body.dispose()
    this.runBody.dispose()
    this.vm.dispose()
    this.vm.runtime.dispose()
  }
}

/** Reading a code can't be interrupted. */
const LONGEST_CODE = 20_000
const TOO_LONG = 'Die Expression hat mehr als 20.000 Zeichen. Kürze sie.'

/** One step with such numbers can take a minute, and nothing ends it. */
const BIG_NUMBER = /(?<![\w$])(0[box][\da-f_]+|\d[\d_]*)n\b/i
const NO_BIG_NUMBERS = 'Zahlen mit einem „n“ dahinter gehen hier nicht. Lass das „n“ weg.'
const NO_VALUE = 'Es kommt kein Wert zurück. Schreibe „return“ vor das Ergebnis.'
const SILENT = `\n;throw "${NO_VALUE}"`

/** A colour that is set by hand is its shares, which only read as its text. */
const STRICTLY_A_COLOUR = /([!=]=)=(?=\s*["'`]#[\da-f]{6}["'`])|(?<=["'`]#[\da-f]{6}["'`]\s*[!=]=)=/gi

/** How code may be meant: the last of its statements is the result, or it returns by itself. */
function bodiesOf(code: string, statements: readonly string[]): string[] {
  const last = statements.at(-1) ?? '0'
  const result = /^return\b/.test(last) ? last : `return (${last}\n)`
  return [[...statements.slice(0, -1), result].join(';\n'), /\breturn\b/.test(code) ? code : code + SILENT]
}
