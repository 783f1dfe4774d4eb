/*
 * Tests the shared book list through its routes, with a clock that the tests move by hand. The
 * accounts live through a whole test, while `request` builds a new store over the same file each
 * time. `recommend` and `read` wrap it for the common calls and return the parsed answer.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { DAY_MS } from '../../../src/utils/time/days'
import { buildBookFingerprint, encodeBookFingerprint } from '../../../src/vocab/bookFingerprint'
import { tableOf } from '../../../tests/fixtures/frequencyTable'
import { type Account, AccountStore } from '../../accounts'
import { sharedBookRoutes } from '../sharedBookRoutes'
import { SharedBookStore } from '../sharedBookStore'

/**
 * The upload route decodes fingerprints, so the tests need a real one.
 */
const fingerprint = encodeBookFingerprint(
  buildBookFingerprint({ lemmaFreq: { sea: 3 } }, tableOf({ sea: 1 })),
)

let now: number
let file: string
let accounts: AccountStore
let ann: Account
let bob: Account

beforeEach(() => {
  // A Tuesday at noon, local time: days and weeks begin at local midnight, and the few
  // milliseconds added by requests cannot cross one.
  now = new Date(2026, 0, 6, 12).getTime()
  const folder = mkdtempSync(join(tmpdir(), 'vantrel-'))
  file = join(folder, 'shared-books.json')
  accounts = new AccountStore({ deliver() {} })
  ann = accounts.create({ nickname: 'Ann' })
  bob = accounts.create({ nickname: 'Bob' })
  // Vitest runs the returned function after each test.
  return () => rmSync(folder, { recursive: true })
})

/** Every request meets a newly started server, so all that it sees has been stored. */
function request(account: Account | null, path: string, method = 'GET', body?: object) {
  // Each reading of the clock is a millisecond later than the last, so no two recommendations tie
  // when sorted by time.
  const store = new SharedBookStore({ accounts, file, now: () => ++now })
  // Without an account this sends "Bearer null", which belongs to no session.
  const headers = { Authorization: `Bearer ${account && accounts.openSession(account).token}` }
  return sharedBookRoutes(store, accounts).request(path, {
    method,
    headers,
    body: JSON.stringify(body),
  })
}

const read = async (account: Account, path: string) => (await request(account, path)).json()

async function recommend(account: Account | null, title: string, fields = {}) {
  const upload = { title, author: '', fingerprint, cover: '', ...fields }
  return (await request(account, '/', 'POST', upload)).json()
}

test('each reader counts once for a book, until they withdraw or leave', async () => {
  const { id } = await recommend(ann, 'The Sea')
  await recommend(ann, 'The Sea')
  // Case and extra spaces do not make another book, so Bob gets the id of Ann's.
  expect(await recommend(bob, ' the  sea')).toEqual({ id })
  await recommend(bob, 'Later')
  // The default order puts two recommendations before one. `total` counts the whole list, not just
  // the page of one item.
  expect(await read(ann, '/?limit=1')).toMatchObject({
    total: 2,
    items: [{ title: 'The Sea', recommendCount: 2, recommendedByMe: true }],
  })
  expect((await read(ann, '/?sort=latest&offset=1')).items).toMatchObject([{ id }])
  expect((await read(ann, '/leaderboard')).items).toEqual([
    { nickname: 'Bob', count: 2, isMe: false },
    { nickname: 'Ann', count: 1, isMe: true },
  ])
  // Six days after Tuesday is Monday, when a new week's count begins.
  now += 6 * DAY_MS
  expect((await read(ann, '/leaderboard')).items).toEqual([])

  await request(ann, `/${id}/recommendation`, 'DELETE')
  // Both books now have one recommendation, so the later one decides: Bob's "Later" comes first
  // and this book second.
  expect((await read(ann, '/')).items[1]).toMatchObject({
    id,
    recommendCount: 1,
    recommendedByMe: false,
  })
  // Only Bob's recommendations were left, and they go with his account.
  accounts.remove(bob)
  expect((await read(ann, '/')).total).toBe(0)
})

test('twenty books a day, withdrawn ones included', async () => {
  // A withdrawn recommendation still counts for its day: the twentieth book finds 19 before it and
  // passes, the next finds 20.
  for (let book = 0; book < 20; book++) {
    await request(ann, `/${(await recommend(ann, `${book}`)).id}/recommendation`, 'DELETE')
  }
  expect((await recommend(ann, 'One more')).error).toBe('UPLOAD_LIMIT_REACHED')
  now += DAY_MS
  expect(await recommend(ann, 'One more')).toHaveProperty('id')
})

test('strangers and damaged fingerprints are refused, and only plain pictures are served', async () => {
  expect((await recommend(null, 'A')).error).toBe('SESSION_REQUIRED')
  expect((await recommend(ann, 'A', { fingerprint: `${fingerprint}A` })).error).toBe(
    'INVALID_INPUT',
  )
  const cover = async (type: string) => {
    // The type serves as the title too, so each picture gets a book of its own.
    const { id } = await recommend(ann, type, { cover: `data:${type};base64,${btoa('bytes')}` })
    return request(null, `/${id}/cover`)
  }
  expect(await (await cover('image/jpeg')).text()).toBe('bytes')
  // The book itself is accepted, but its cover was replaced by an empty one.
  expect((await cover('image/svg+xml')).status).toBe(404)
})

test('an over-long cover is left out, and an over-long upload refused', async () => {
  const upload = (megabytes: number) =>
    recommend(ann, 'A', { cover: `data:image/png;base64,${'A'.repeat(megabytes * 1024 * 1024)}` })
  // The picture alone fills the 8 MiB allowed for the whole body. One of 1 MiB passes that limit,
  // yet is too long for a cover.
  expect((await upload(8)).error).toBe('payload_too_large')
  await upload(1)
  expect((await read(ann, '/')).items).toMatchObject([{ title: 'A', coverUrl: '' }])
})

test('it takes three readers to report a book off the list', async () => {
  const { id } = await recommend(ann, 'A')
  // Bob's second report adds nothing, which leaves two reporters and the book on the list.
  for (const account of [ann, bob, bob]) await request(account, `/${id}/report`, 'POST')
  expect((await read(ann, '/')).total).toBe(1)
  await request(accounts.create({}), `/${id}/report`, 'POST')
  expect((await read(ann, '/')).total).toBe(0)
})
