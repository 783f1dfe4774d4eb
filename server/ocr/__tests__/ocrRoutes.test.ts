/*
 * Sends requests straight to the server object, without a port, and follows PDFs from upload to
 * recognised text. The logins in `beforeAll` fill `tokens`, which `call` reads by the user's
 * index, and `recognize` builds on `call` to upload a file and poll its job until it ends.
 */
import { beforeAll, expect, test, vi } from 'vitest'
import { DUMMY_FEATURE_TOKEN } from '../../../src/utils/network/appTokens'
import { buildPdf, scanOf } from '../../../tests/fixtures/pdf'
import { createServer } from '../../app'
import { TEST_ACCOUNTS } from '../../testAccounts'

// Longer than the 100 seconds that `recognize` waits, so that a stuck job fails with the polling
// timeout first.
vi.setConfig({ testTimeout: 120_000 })

const server = createServer({ forTests: true })
const tokens: string[] = []

beforeAll(async () => {
  for (const account of TEST_ACCOUNTS) {
    const request = { method: 'POST', body: JSON.stringify(account) }
    // One login after another, so that `tokens[i]` belongs to `TEST_ACCOUNTS[i]`.
    tokens.push((await (await server.request('/api/v1/auth/email/login', request)).json()).token)
  }
})

/**
 * `route` is a method and a path with a space between. An index beyond the accounts sends "Bearer
 * undefined", which stands for someone without a session.
 */
async function call(route: string, bytes?: Uint8Array<ArrayBuffer>, user = 0) {
  const [method, path] = route.split(' ')
  const body = bytes && new FormData()
  body?.set('file', new File([bytes!], 'a.pdf'))
  const headers = { 'X-App-Token': DUMMY_FEATURE_TOKEN, Authorization: `Bearer ${tokens[user]}` }
  return (await server.request(`/v1/ai/ocr${path}`, { method, headers, body })).json()
}

async function recognize(bytes: Uint8Array<ArrayBuffer>) {
  const { jobId } = await call('POST /jobs', bytes)
  return vi.waitUntil(
    async () => {
      const job = await call(`GET /jobs/${jobId}`)
      // False keeps the polling going; once the job has ended, the job itself is the result.
      return ['done', 'failed'].includes(job.status) && job
    },
    { timeout: 100_000 },
  )
}

test('text layers and scans both become paragraphs', async () => {
  const pdf = buildPdf([
    [
      'The Ferry',
      'The last ferry of the evening left the quiet har-',
      'bour at seven, and nobody stood on the quay to',
      'watch it go.',
      'In the morning it was back in its place as always.',
    ],
    await scanOf(['The keeper of the lighthouse climbed the', 'stairs and lit the lamp.']),
  ])
  expect(pdf.length).toBeGreaterThan(256 * 1024)
  expect(await call('POST /preflight', pdf)).toEqual({ page_count: 2 })
  const { text, incompletePages } = await recognize(pdf)
  // A full line here has about 50 characters. "The Ferry" with 9 is under half of that and ends
  // its paragraph without a full stop; "watch it go." with 12 ends one too.
  expect(text.split('\f')).toEqual([
    'The Ferry\n\nThe last ferry of the evening left the quiet harbour at seven, and nobody stood on the quay to watch it go.\n\nIn the morning it was back in its place as always.',
    'The keeper of the lighthouse climbed the stairs and lit the lamp.',
  ])
  expect(incompletePages).toEqual([])
})

test('a PDF without any text fails', async () => {
  expect(await recognize(buildPdf([[]]))).toMatchObject({ status: 'failed', errorCode: 'NO_TEXT' })
})

// The files come from functions, so each is built only when its own case runs. 101 MiB is past the
// limit for the whole request, so that upload is refused before it is read as a PDF.
test.each([
  ['a foreign file', () => new TextEncoder().encode('hello'), 0, 'INVALID_PDF'],
  ['a cut file', () => buildPdf([['Hello']]).slice(0, 120), 0, 'INVALID_PDF'],
  ['a huge file', () => new Uint8Array(101 * 1024 * 1024), 0, 'FILE_TOO_LARGE'],
  ['a stranger', () => buildPdf([['Hello']]), 9, 'SESSION_REQUIRED'],
])('%s is refused', async (_, bytes, user, code) => {
  expect(await call('POST /preflight', bytes(), user)).toMatchObject({ error: { code } })
})

test('a job belongs to its user, and makes duplicates only until it ends', async () => {
  // So many pages keep the first job unfinished while the requests below are made.
  const pdf = buildPdf(Array(2000).fill([]))
  const { jobId } = await call('POST /jobs', pdf)
  expect(await call('POST /jobs', pdf)).toEqual({ duplicate: true, jobId })
  const others = await call('POST /jobs', pdf, 1)
  // The same bytes from another account are no duplicate; this job waits in the queue behind the
  // first.
  expect(others.status).toBe('queued')
  expect((await call(`GET /jobs/${jobId}`, undefined, 1)).error.code).toBe('JOB_NOT_FOUND')
  await call(`POST /jobs/${others.jobId}/cancel`, undefined, 1)
  expect((await call(`POST /jobs/${jobId}/cancel`)).status).toBe('cancelled')
  // A cancelled job has ended, so the same file starts a new one.
  const again = await call('POST /jobs', pdf)
  expect(again.status).toBe('queued')
  await call(`POST /jobs/${again.jobId}/cancel`)
})
