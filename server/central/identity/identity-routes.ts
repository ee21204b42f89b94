/*
 * Merges the route tables of sign-in, registration, password reset, users and the second step into
 * one; if two of them held the same key, the later spread would win.
 */
import type { Routes } from '../http.ts';
import type { Identity } from './identity.ts';
import { passwordResetRoutes } from './password-reset.ts';
import { registrationRoutes } from './registration.ts';
import { signInRoutes } from './sign-in.ts';
import { twoStepRoutes } from './two-step-routes.ts';
import { userRoutes } from './users.ts';

export function identityRoutes(identity: Identity): Routes {
  return {
    ...signInRoutes(identity),
    ...registrationRoutes(identity),
    ...passwordResetRoutes(identity),
    ...userRoutes(identity),
    ...twoStepRoutes(identity),
  };
}
