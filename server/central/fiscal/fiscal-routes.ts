import { onlyDigits } from '@/lib/tax-numbers.ts';
import { asPlainObject, firstNonBlankText, type PlainObject, readStringField } from '@/lib/values.ts';
import type { Central } from '../central.ts';
import { Refusal, type Routes, readForm, readJson } from '../replies.ts';
import { openCertificate } from './certificate.ts';
