/*
 * Checks how `authErrorMessage` chooses between context, code, server message and fallback.
 */
import { expect, test } from 'vitest'
import { ServerError } from '../../../utils/network/serverRequest'
import { authErrorMessage } from '../authError'

test('what the user reads', () => {
  const refused = (code: string, message = '') => new ServerError(400, code, message)
  expect(authErrorMessage(refused('identity_conflict'), 'email')).toBe('该邮箱已绑定其他账号')
  expect(authErrorMessage(refused('identity_conflict'))).toBe('该手机号已绑定其他账号')
  // A plain object would find its inherited `constructor` here; the `Map` has no such entry, so
  // the server's message is used.
  expect(authErrorMessage(refused('constructor', '服务器说不'))).toBe('服务器说不')
  expect(authErrorMessage(refused('odd'))).toBe('操作失败，请稍后重试')
  expect(authErrorMessage(new TypeError('x is undefined'))).toBe('操作失败，请稍后重试')
})
