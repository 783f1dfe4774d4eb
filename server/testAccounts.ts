/** Accounts that tests find ready. */
export const TEST_ACCOUNTS = [
  { email: 'reader@example.com', nickname: '小鱼', password: 'reading-2026' },
  { email: 'second@example.com', nickname: '阿树', password: 'reading-2026' },
]
