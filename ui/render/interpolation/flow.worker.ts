/*
 * Computes optical flow away from the page's thread: a message brings two gray pictures of one
 * size, and the flow goes back under the same request id.
 */
import { opticalFlow } from './flow'
import type { FlowAnswer, FlowRequest } from './messages'

const port = globalThis as unknown as {
  onmessage: ((event: MessageEvent<FlowRequest>) => void) | null
  postMessage(message: FlowAnswer, transfer: Transferable[]): void
}

port.onmessage = ({ data: { requestId, frameA, frameB, width, height } }) => {
  const flow = opticalFlow({ data: frameA, width, height }, { data: frameB, width, height })
  // The flow's buffer is transferred rather than copied, so it can't be used here afterwards.
  port.postMessage({ type: 'flowResult', requestId, flow, width, height }, [flow.buffer as ArrayBuffer])
}
