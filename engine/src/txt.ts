export { makeTxtBook, TXT_PAYLOAD_MIME } from './txt/book'
