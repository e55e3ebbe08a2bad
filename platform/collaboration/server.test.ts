import { once } from 'node:events'
import { expect, test, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { CollaborationRole, ServerMessage } from '@/common/collaboration'
import { startCollaborationServer } from './server'

test('nobody gets the identifier or name of somebody else, and everybody keeps their own', async () => {
  const server = await startCollaborationServer()
  const join = async (key: string) => {
    const socket = new WebSocket(`ws://127.0.0.1:${server.port}${server.pathOf.editor}`)
    await once(socket, 'open')
    socket.send(JSON.stringify({ kind: 'join', userId: 'ada', userName: 'Ada', projectId: 'film', key }))
    const greeting = JSON.parse(String((await once(socket, 'message'))[0]))
    const leave = () => socket.send(JSON.stringify({ kind: 'leave', userId: greeting.userId }))
    return { ...(greeting as Extract<ServerMessage, { kind: 'sync' }>), leave }
  }
  expect((await join('a')).userId).toBe('ada')
  const other = await join('b')
  expect(other.userId).not.toBe('ada')
  expect(other.users?.map(({ name }) => name)).toEqual(['Ada', 'Ada (2)'])
  expect([(await join('a')).userId, (await join('b')).userId]).toEqual(['ada', other.userId])
  const comesBack = async () => {
    const { users, leave } = await join(crypto.randomUUID())
    leave()
    expect(users?.at(-1)?.name).toBe('Ada (3)')
  }
  await comesBack()
  await vi.waitFor(comesBack)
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
