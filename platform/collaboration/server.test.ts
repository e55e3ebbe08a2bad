import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import { type CollaborationRole, type ServerMessage, sharedContent } from '@/common/collaboration'
import { clip, project, track } from '@/common/editing/testing'
import { startCollaborationServer } from './server'

test('nobody gets the identifier or name of somebody else, and everybody keeps their own', async () => {
  const server = await startCollaborationServer()
  const join = async (key: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}${server.pathOf.editor}`)
    await once(socket, 'open')
    socket.send(JSON.stringify({ kind: 'join', userId: 'ada', userName: 'Ada', projectId: 'film', key }))
    const greeting = JSON.parse(String((await once(socket, 'message'))[0]))
    const leave = () => socket.send(JSON.stringify({ kind: 'leave', userId: greeting.userId }))
    return {
      ...(greeting as Extract<ServerMessage, { kind: 'sync' }>),
      leave,
      crash: () => socket.terminate(),
    }
  }
  expect((await join('a')).userId).toBe('ada')
  const other = await join('b')
  expect(other.userId).not.toBe('ada')
  expect(other.users?.map(({ name }) => name)).toEqual(['Ada', 'Ada (2)'])
  expect([(await join('a')).userId, (await join('b')).userId]).toEqual(['ada', other.userId])
  for (const goes of ['leave', 'crash', 'leave'] as const)
    await vi.waitFor(async () => {
      const again = await join(crypto.randomUUID())
      again[goes]()
      expect(again.users?.at(-1)?.name).toBe('Ada (3)')
    })
  await server.close()
})

test('who may only look neither begins a session nor holds its clips', async () => {
  const server = await startCollaborationServer()
  const join = async (userId: string, role: CollaborationRole) => {
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}${server.pathOf[role]}`)
    await once(socket, 'open')
    const say = (message: object) => socket.send(JSON.stringify(message))
    const heard = async () => JSON.parse(String((await once(socket, 'message'))[0])) as ServerMessage
    say({ kind: 'join', userId, userName: userId, projectId: 'film' })
    return { say, heard, greeting: await heard() }
  }
  for (const role of ['viewer', 'reviewer'] as const) {
    const { say, heard } = await join(role, role)
    say({ kind: 'content', content: { projectName: 'Geschmuggelt' } })
    say({ kind: 'lock', clipId: 'a' })
    say({ kind: 'heartbeat' })
    expect(await heard()).toEqual({ kind: 'heartbeat' })
  }
  expect((await join('ada', 'owner')).greeting).toMatchObject({ kind: 'sync', content: null, locks: {} })
  await server.close()
})

test('an edit that would break the film is refused, and the sender hears why', async () => {
  const server = await startCollaborationServer()
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}${server.pathOf.editor}`)
  await once(socket, 'open')
  const ask = async (message: object) => {
    socket.send(JSON.stringify(message))
    return JSON.parse(String((await once(socket, 'message'))[0])) as ServerMessage
  }
  const hello = { kind: 'join', userId: 'eve', userName: 'eve', projectId: 'film' }
  await ask(hello)
  // Who comes next would take over a project without a film.
  socket.send(
    JSON.stringify({ kind: 'content', content: { compositions: [{ id: 'comp-main', tracks: null }] } }),
  )
  socket.send(
    JSON.stringify({ kind: 'content', content: sharedContent(project([track('v', [clip('a', 0, 4)])])) }),
  )
  const broken = [
    { inside: { compositions: { inside: { 'comp-main': { inside: { tracks: { to: null } } } } } } },
    { removed: ['media'] },
    null,
  ]
  for (const [at, payload] of broken.entries()) {
    const operation = { id: `${at}`, type: 'UPDATE_CLIP', payload, version: 0 }
    expect(await ask({ kind: 'operation', operation })).toMatchObject({
      kind: 'error',
      operationId: `${at}`,
      message: expect.stringContaining('beschädigt'),
    })
  }
  expect(await ask({ kind: 'heartbeat' })).toEqual({ kind: 'heartbeat' })
  await server.close()
})

test('who comes with another project than the others is told so, once', async () => {
  const server = await startCollaborationServer()
  const heardBy = async (role: CollaborationRole, projectId: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}${server.pathOf[role]}`)
    const kinds: string[] = []
    socket.on('message', (text) => kinds.push(JSON.parse(String(text)).kind))
    await once(socket, 'open')
    socket.send(JSON.stringify({ kind: 'join', userId: role, userName: role, projectId }))
    socket.send(JSON.stringify({ kind: 'heartbeat' }))
    await vi.waitFor(() => expect(kinds).toContain('heartbeat'))
    return kinds
  }
  expect(await heardBy('owner', 'film')).not.toContain('error')
  expect(await heardBy('editor', 'film')).not.toContain('error')
  expect(await heardBy('editor', 'copy')).toContain('error')
  expect(await heardBy('editor', 'copy')).not.toContain('error')
  await server.close()
})
