import { expect, test } from 'vitest'
import { AuthApiError, authErrorMessage, readAuthApiError } from '../authError'

test.each([
  {
    body: '{"error":"rate_limited","message":"慢一点"}',
    wait: '30',
    error: { code: 'rate_limited', message: '慢一点', retryAfter: 30 },
  },
  { body: '{"error":"odd","message":5}', wait: '0', error: { code: 'odd', retryAfter: undefined } },
  {
    body: '<html>',
    wait: 'Wed, 21 Oct 2026 07:28:00 GMT',
    error: { code: 'unknown_error', message: '服务暂时不可用，请稍后再试', retryAfter: undefined },
  },
])('the error in $body', async ({ body, wait, error }) => {
  const response = new Response(body, { status: 429, headers: { 'Retry-After': wait } })
  expect(await readAuthApiError(response)).toMatchObject({ ...error, status: 429 })
})

test('what the user reads', () => {
  const refused = (code: string, message = '') => new AuthApiError(code, message, 400)
  expect(authErrorMessage(refused('identity_conflict'), 'email')).toBe('该邮箱已绑定其他账号')
  expect(authErrorMessage(refused('identity_conflict'))).toBe('该手机号已绑定其他账号')
  expect(authErrorMessage(refused('constructor', '服务器说不'))).toBe('服务器说不')
  expect(authErrorMessage(refused('odd'))).toBe('操作失败，请稍后重试')
  expect(authErrorMessage(new TypeError('x is undefined'))).toBe('操作失败，请稍后重试')
})
