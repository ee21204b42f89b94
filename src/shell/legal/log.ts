/*
 * Gives the legal acceptance code a logger under one name.
 */
import { logger } from '@/platform/log.ts';

export const legalAcceptanceLogger = logger.module('legal-acceptance');
