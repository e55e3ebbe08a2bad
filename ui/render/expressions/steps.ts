import type { QuickJSContext, QuickJSWASMModule } from 'quickjs-emscripten'

/** After how many steps the interpreter asks by itself whether to go on. */
const USUAL_STEPS = 10_000
/** A built-in function is one step, however long it takes: few of them are in time for any limit. */
const FEW_STEPS = 4
/** How far behind a context's address its own fields reach. */
const CONTEXT_BYTES = 4096

/**
 * Has the interpreter ask after few steps, which it has no setting for: it counts them down in its memory. `isEnough`
 * hears how many steps were made since it was last asked. Answers what begins a new count.
 */
export function askAfterFewSteps(
  module: QuickJSWASMModule,
  vm: QuickJSContext,
  isEnough: (steps: number) => boolean,
): () => void {
  const memory = module.getWasmMemory()
  const start = (vm as unknown as { ctx: { value: number } }).ctx.value / 4
  let numbers = new Int32Array(memory.buffer)
  const current = () => {
    // Memory that has grown is another buffer.
    if (numbers.buffer !== memory.buffer) numbers = new Int32Array(memory.buffer)
    return numbers
  }

  let place = -1
  vm.runtime.setInterruptHandler(() => {
    // It has just been set back.
    place = current()
      .subarray(start, start + CONTEXT_BYTES / 4)
      .indexOf(USUAL_STEPS)
    return true
  })
  vm.evalCode('for (;;) {}').dispose()
  if (place < 0) throw new Error('The interpreter keeps its count of steps elsewhere')

  const begin = () => {
    current()[start + place] = FEW_STEPS
  }
  vm.runtime.setInterruptHandler(() => {
    begin()
    return isEnough(FEW_STEPS)
  })
  return begin
}
