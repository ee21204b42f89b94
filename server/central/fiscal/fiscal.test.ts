/*
 * Follows notes on one server from the first refusal to a cancellation. The steps build on each
 * other: the certificate must be there before a note is accepted, and each expected number depends
 * on how many notes were stored before it.
 */
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { createCentralServer } from '../server.ts';
import { TestDevice } from '../test-device.ts';

/** A P-256 certificate for "CLINICA EXEMPLO LTDA:11222333000181", made for this test. */
const pfx = readFileSync(new URL('test-certificate.pfx', import.meta.url));
const certificatePassword = 'segredo';

it('numbers and cancels notes for whoever has the certificate’s password', async () => {
  const device = new TestDevice(createCentralServer(), 'office');
  const inspect = (password: string) => {
    const form = new FormData();
    form.set('file', new File([pfx], 'a1.pfx'));
    form.set('password', password);
    return device.call('/fiscal/certificate/inspect', form);
  };
  // The CNPJ is written with punctuation, while the certificate carries bare digits: the server
  // has to match the two.
  const note = {
    nota: { id: 'nf_1', chargeId: 'ch1' },
    company: { cnpj: '11.222.333/0001-81' },
    certificatePassword,
  };
  // Changes replace whole top-level fields, so another `nota` without a `chargeId` has no charge
  // at all.
  const transmit = (changes = {}) => device.call('/fiscal/nfse/transmit', { ...note, ...changes });
  const refused = { success: false, error: expect.any(String) };

  // No certificate has been imported yet, so even the right password is refused.
  expect(await transmit()).toMatchObject(refused);
  expect(await inspect('errada')).toEqual({ success: false, error: 'Senha do certificado incorreta.' });
  expect(await inspect(certificatePassword)).toMatchObject({
    cnpj: '11222333000181',
    subjectName: 'CLINICA EXEMPLO LTDA',
    validUntil: expect.stringMatching(/^2126-12-08T/),
  });
  expect(await transmit({ certificatePassword: 'errada' })).toMatchObject(refused);
  const authorized = await transmit();
  expect(authorized).toMatchObject({ success: true, nfseNumero: '1', protocolo: expect.any(String) });
  // The same note again gets the same number, code and protocol.
  expect(await transmit()).toEqual(authorized);
  expect(await transmit({ nota: { id: 'nf_2' } })).toMatchObject({ nfseNumero: '2' });

  const second = { nota: { id: 'nf_3', chargeId: 'ch1' } };
  // `nf_1` still stands for the charge `ch1`. The refused note is not stored and uses up no
  // number.
  expect(await transmit(second)).toMatchObject({ ...refused, retryable: false });

  const { nfseNumero, codigoVerificacao } = authorized;
  const cancellation = { notaFiscalId: 'nf_1', nfseNumero, codigoVerificacao, certificatePassword };
  const cancel = (changes = {}) => device.call('/fiscal/nfse/cancel', { ...cancellation, ...changes });
  expect(await cancel({ codigoVerificacao: 'X' })).toMatchObject(refused);
  expect(await cancel({ certificatePassword: 'errada' })).toMatchObject(refused);
  expect(await cancel()).toMatchObject({ success: true, protocolo: expect.any(String) });
  // With `nf_1` cancelled the charge is free again. Two notes are stored, the cancelled one among
  // them, so this one is number 3.
  expect(await transmit(second)).toMatchObject({ nfseNumero: '3' });
});
