/*
 * Catches errors thrown while React renders the children and shows a page with a retry button in
 * their place. A single class does the catching, since React offers this only to class components,
 * and two function components give it their texts, button tone and log entry. After a throw, the
 * state is derived first, then the fallback is drawn, and then the failure is logged. Errors in
 * event handlers do not come here.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { logger } from '@/platform/log.ts';
import { Button, type ButtonTone, ErrorState, Page } from '@/ui/index.ts';

const boundaryLog = logger.module('error-boundary');

interface ErrorBoundaryProps {
  children: ReactNode;
  /** Called before the children are drawn again. */
  onRetry?: (failure: Error) => void;
}

/** Around everything: without it, the page would go blank. */
export function ErrorBoundary(props: ErrorBoundaryProps) {
  return (
    <Boundary
      {...props}
      title="Ocorreu um erro inesperado"
      fallbackMessage="Um componente falhou ao renderizar."
      retryTone="secondary"
      log={({ message, name }, componentStack) =>
        boundaryLog.error('Erro de renderização capturado pelo boundary.', {
          error: message,
          name,
          componentStack,
        })
      }
    />
  );
}

/** Around one module: the frame stays usable. */
export function ModuleErrorBoundary({ moduleName, ...props }: ErrorBoundaryProps & { moduleName: string }) {
  // moduleName is taken out of the props because only the log entry uses it.
  return (
    <Boundary
      {...props}
      title="Erro ao carregar o módulo"
      fallbackMessage="Erro inesperado no módulo."
      retryTone="primary"
      log={({ message, cause }, componentStack) =>
        boundaryLog.error('Erro de renderização capturado no módulo', {
          module: moduleName,
          error: message,
          cause,
          componentStack,
        })
      }
    />
  );
}

interface BoundaryProps extends ErrorBoundaryProps {
  title: string;
  /** For errors that say nothing. */
  fallbackMessage: string;
  retryTone: ButtonTone;
  log: (failure: Error, componentStack: ErrorInfo['componentStack']) => void;
}

interface BoundaryState {
  failure: Error | null;
}

class Boundary extends Component<BoundaryProps, BoundaryState> {
  override state: BoundaryState = { failure: null };

  static getDerivedStateFromError(thrown: unknown): BoundaryState {
    // Anything can be thrown, so other values are wrapped: 'x' becomes an Error with that message,
    // while null and undefined get an empty one, for which render shows fallbackMessage.
    return { failure: thrown instanceof Error ? thrown : new Error(String(thrown ?? '')) };
  }

  override componentDidCatch(_thrown: unknown, { componentStack }: ErrorInfo): void {
    // The state already holds the failure here, so the log gets a real Error even if something
    // else was thrown.
    if (this.state.failure) this.props.log(this.state.failure, componentStack);
  }

  override render(): ReactNode {
    const { failure } = this.state;
    const { title, fallbackMessage, retryTone, onRetry, children } = this.props;
    if (failure === null) return children;
    // Clearing the failure mounts the children afresh, and a second throw is caught again. If
    // onRetry itself throws, the failure stays.
    const retry = () => {
      onRetry?.(failure);
      this.setState({ failure: null });
    };
    return (
      <Page>
        <ErrorState
          title={title}
          description={failure.message || fallbackMessage}
          actions={
            <Button tone={retryTone} onClick={retry}>
              Tentar novamente
            </Button>
          }
        />
      </Page>
    );
  }
}
